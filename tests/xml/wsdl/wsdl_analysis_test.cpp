/*
 * Builds small WSDL documents as strings, has AnalyzeWsdl read them and looks at the services,
 * operations and arguments it finds. Wsdl supplies everything around the types and message parts
 * that a test is about, and Told turns the arguments into one line, so that a single comparison
 * covers names, types, lists and namespaces. The last test hands over a function that answers
 * requests for imported schemas from a map and notes what was asked.
 */
#include "xml/wsdl/wsdl_analysis.h"

#include <gtest/gtest.h>

#include <map>

namespace zv {
namespace {

// The definitions element stays open; whoever uses this has to close it. Both tns and the target
// namespace are urn:t, so tns: names lead back into the document.
constexpr const char* kHead =
    "<definitions xmlns='http://schemas.xmlsoap.org/wsdl/' targetNamespace='urn:t'"
    " xmlns:tns='urn:t' xmlns:s='http://schemas.xmlsoap.org/wsdl/soap/'"
    " xmlns:xsd='http://www.w3.org/2001/XMLSchema' xmlns:wsdl='http://schemas.xmlsoap.org/wsdl/'"
    " xmlns:enc='http://schemas.xmlsoap.org/soap/encoding/'>";

// A service with the operation "Do".
std::string Wsdl(const std::string& types, const std::string& inputs, const std::string& outputs,
                 const std::string& style) {
  // Ports a and c share the SOAP binding B, while b uses Get, which has none. The operation "Do"
  // is thus found twice, once for each address.
  return kHead + types + "<message name='In'>" + inputs + "</message><message name='Out'>" +
         outputs +
         "</message><portType name='P'><operation name='Do'><documentation>Does it.</documentation>"
         "<input message='tns:In'/><output message='tns:Out'/></operation></portType>"
         "<binding name='B' type='tns:P'><s:binding style='" +
         style +
         "' transport='http://schemas.xmlsoap.org/soap/http'/><operation name='Do'>"
         "<s:operation soapAction='act'/><input><s:body use='literal' "
         "namespace='urn:body'/></input>"
         "<output><s:body use='literal'/></output></operation></binding>"
         "<binding name='Get' type='tns:P'><operation name='Do'/></binding>"
         "<service name='S'><documentation>Says it.</documentation>"
         "<port name='a' binding='tns:B'><s:address location='http://a/'/></port>"
         "<port name='b' binding='tns:Get'/>"
         "<port name='c' binding='tns:B'><s:address location='http://c/'/></port></service>"
         "</definitions>";
}

// "name type, …"; fields with their list and the namespaces on their path.
std::string Told(const std::vector<WSDL_ArgumentInfo>& arguments) {
  std::string text;
  for (const WSDL_ArgumentInfo& argument : arguments) {
    text += (text.empty() ? "" : ", ") + argument.name + " " + argument.type;
    // A negative step means that nothing on the path repeats.
    if (argument.listStep >= 0) text += " @" + std::to_string(argument.listStep);
    // Entry 0 belongs to the root element, whose namespace the operation tells itself. Of "/Do/n"
    // just the one for n is written, as "-" if it is empty.
    for (size_t i = 1; i < argument.nameSpaces.size(); ++i)
      text += argument.nameSpaces[i].empty() ? " -" : " " + argument.nameSpaces[i];
  }
  return text;
}

TEST(WsdlAnalysisTest, ReadsCallsWithTheirTypes) {
  // Floats is an array only by its arrayType attribute and has to come out as ArrayOfFloat. Person
  // has no fields, so its type is told as empty.
  const std::string types =
      "<types><xsd:schema targetNamespace='urn:t'>"
      "<xsd:complexType name='Floats'><xsd:complexContent><xsd:restriction base='enc:Array'>"
      "<xsd:attribute ref='enc:arrayType' wsdl:arrayType='xsd:float[]'/></xsd:restriction>"
      "</xsd:complexContent></xsd:complexType><xsd:complexType "
      "name='Person'/></xsd:schema></types>";
  const WSDL_Definition definition = AnalyzeWsdl(
      Wsdl(types,
           "<part name='a' type='xsd:int'/><part name='b' type='enc:string'/>"
           "<part name='c' type='tns:Floats'/>",
           "<part name='who' type='tns:Person'/><part name='d' type='xsd:date'/>", "rpc"));
  ASSERT_EQ(definition.state, WSDL_Definition::kAnalysed);
  ASSERT_EQ(definition.services.size(), 1u);
  EXPECT_EQ(definition.services[0].documentation, "Says it.");
  ASSERT_EQ(definition.services[0].operations.size(), 2u) << "one for each SOAP port";
  EXPECT_EQ(definition.services[0].operations[1].location, "http://c/");

  // Of the two operations named "Do" the one of the first port is returned. Its namespace is that
  // of the input's body, not the target namespace.
  const WSDL_OperationInfo* operation = definition.FindOperation("S", "Do");
  ASSERT_NE(operation, nullptr);
  EXPECT_EQ(operation->location + operation->soapAction + operation->nameSpace,
            "http://a/acturn:body");
  EXPECT_EQ(operation->documentation, "Does it.");
  EXPECT_EQ(operation->kind, 2);
  EXPECT_EQ(Told(operation->inputs), "a int, b string, c ArrayOfFloat");
  EXPECT_EQ(Told(operation->outputs), "who , d date");
  EXPECT_EQ(definition.FindOperation("S", "do it"), nullptr);
}

TEST(WsdlAnalysisTest, FindsTheFieldsOfDocuments) {
  // The fields reach their types in different ways: n through a simple type, Ref through a
  // reference into another schema, many within a choice, person through an extension that adds to
  // the fields of its base. Tree contains itself.
  const std::string types =
      "<types><xsd:schema targetNamespace='urn:t' xmlns:o='urn:o'>"
      "<xsd:element name='Do'><xsd:complexType><xsd:sequence>"
      "<xsd:element name='n' type='tns:Code'/><xsd:element ref='o:Ref'/>"
      "<xsd:choice><xsd:element name='many' type='xsd:date' maxOccurs='unbounded'/></xsd:choice>"
      "<xsd:element name='person' type='o:Person' maxOccurs='5'/>"
      "</xsd:sequence></xsd:complexType></xsd:element>"
      "<xsd:simpleType name='Code'><xsd:restriction base='xsd:int'/></xsd:simpleType>"
      "<xsd:element name='Done' type='tns:Tree'/>"
      "<xsd:complexType name='Tree'><xsd:all><xsd:element name='leaf' type='xsd:string'/>"
      "<xsd:element name='tree' type='tns:Tree'/></xsd:all></xsd:complexType></xsd:schema>"
      "<xsd:schema targetNamespace='urn:o' elementFormDefault='qualified' xmlns:o='urn:o'>"
      "<xsd:element name='Ref' type='xsd:boolean'/><xsd:complexType name='Base'><xsd:sequence>"
      "<xsd:element name='id' type='xsd:int'/></xsd:sequence></xsd:complexType>"
      "<xsd:complexType name='Person'><xsd:complexContent><xsd:extension base='o:Base'>"
      "<xsd:sequence><xsd:element name='name' type='xsd:string' form='unqualified'/></xsd:sequence>"
      "</xsd:extension></xsd:complexContent></xsd:complexType></xsd:schema></types>";
  const WSDL_Definition definition =
      AnalyzeWsdl(Wsdl(types, "<part name='p' element='tns:Do'/>",
                       "<part name='p' element='tns:Done'/>", "document"));
  const WSDL_OperationInfo* operation = definition.FindOperation("S", "Do");
  ASSERT_NE(operation, nullptr);
  EXPECT_TRUE(operation->IsDocument());
  EXPECT_EQ(operation->element + " " + operation->nameSpace, "Do urn:t");
  // The number behind @ is the step of the path that repeats, counted from Do as 0. As person may
  // occur five times, its id and name both become arrays with step 1. The second schema qualifies
  // its elements, hence urn:o for id, but name overrides that with its own form.
  EXPECT_EQ(Told(operation->inputs),
            "/Do/n int -, /Do/Ref boolean urn:o, /Do/many ArrayOfDate @1 -, "
            "/Do/person/id ArrayOfInt @1 - urn:o, /Do/person/name ArrayOfString @1 - -");
  // The inner tree is not opened again, which would have no end; it stays an argument with the
  // name of its type.
  EXPECT_EQ(Told(operation->outputs), "/Done/leaf string -, /Done/tree Tree -");
}

TEST(WsdlAnalysisTest, SaysWhatIsNoDescription) {
  EXPECT_EQ(AnalyzeWsdl("").state, WSDL_Definition::kNoDocument);
  EXPECT_EQ(AnalyzeWsdl("<html/>").state, WSDL_Definition::kNoDefinitions);
  // Definitions without a service are still a valid description, unlike a missing document or
  // another root.
  const WSDL_Definition empty = AnalyzeWsdl(std::string(kHead) + "</definitions>");
  EXPECT_EQ(empty.state, WSDL_Definition::kAnalysed);
  EXPECT_TRUE(empty.services.empty());
}

// Each type has ten fields of the next one.
TEST(WsdlAnalysisTest, BoundsWhatTypesMultiply) {
  // Twelve levels of ten fields would make 10^12 paths. The analysis has to stop at 1000 arguments
  // instead of following them.
  std::string types =
      "<types><xsd:schema targetNamespace='urn:t'><xsd:element name='Do' type='tns:T0'/>";
  for (int i = 0; i < 12; ++i) {
    types += "<xsd:complexType name='T" + std::to_string(i) + "'><xsd:sequence>";
    for (int field = 0; field < 10; ++field)
      types += "<xsd:element name='f" + std::to_string(field) + "' type='tns:T" +
               std::to_string(i + 1) + "'/>";
    types += "</xsd:sequence></xsd:complexType>";
  }
  const WSDL_Definition definition = AnalyzeWsdl(
      Wsdl(types + "</xsd:schema></types>", "<part name='p' element='tns:Do'/>", "", "document"));
  EXPECT_EQ(definition.FindOperation("S", "Do")->inputs.size(), 1000u);
}

TEST(WsdlAnalysisTest, ReadsImportsOfTheSameServerOnly) {
  // The schema includes a neighbour, itself, a file of another host and a local file. Just the
  // first may cause another request.
  const std::string schema =
      "<xsd:schema xmlns:xsd='http://www.w3.org/2001/XMLSchema' targetNamespace='urn:t'>"
      "<xsd:include schemaLocation='sub/more.xsd'/><xsd:include schemaLocation='types.xsd'/>"
      "<xsd:include schemaLocation='http://other/x.xsd'/>"
      "<xsd:include schemaLocation='file:///etc/passwd'/></xsd:schema>";
  // The keys are complete addresses, because a relative location counts from the document that
  // names it. more.xsd has no target namespace and takes on urn:t from the schema that includes
  // it, else tns:Do would not be found.
  const std::map<std::string, std::string> files = {
      {"http://h:8/s/types.xsd", schema},
      {"http://h:8/s/sub/more.xsd",
       "<schema xmlns='http://www.w3.org/2001/XMLSchema'><element name='Do'><complexType><sequence>"
       "<element name='a' type='int'/></sequence></complexType></element></schema>"}};
  // Comparing the whole list shows the order, that nothing is fetched twice and that the refused
  // places were not even asked for.
  std::string asked;
  const auto fetch = [&](const std::string& address) -> std::optional<std::string> {
    asked += address + "\n";
    const auto file = files.find(address);
    return file == files.end() ? std::nullopt : std::optional(file->second);
  };
  const WSDL_Definition definition = AnalyzeWsdl(
      Wsdl("<types><xsd:schema><xsd:import namespace='urn:t' schemaLocation='types.xsd'/>"
           "</xsd:schema></types>",
           "<part name='p' element='tns:Do'/>", "", "document"),
      "http://h:8/s/a.wsdl", fetch);
  EXPECT_EQ(asked, "http://h:8/s/types.xsd\nhttp://h:8/s/sub/more.xsd\n");
  EXPECT_EQ(Told(definition.FindOperation("S", "Do")->inputs), "/Do/a int -");

  // The importing document comes first. From a file the way may lead into folders below its own,
  // but not up by ".." nor to a server. Host names have to match as a whole: h.evil merely begins
  // like h.
  EXPECT_TRUE(MayImport("file:///tmp/a/b.wsdl", "file:///tmp/a/c/d.xsd"));
  EXPECT_FALSE(MayImport("file:///tmp/a/b.wsdl", "file:///tmp/a/../c.xsd"));
  EXPECT_FALSE(MayImport("file:///tmp/a/b.wsdl", "http://h/c.xsd"));
  EXPECT_FALSE(MayImport("http://h/b.wsdl", "http://h.evil/c.xsd"));
}

}  // namespace
}  // namespace zv
