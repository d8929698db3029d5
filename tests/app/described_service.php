<?php
// Services that describe themselves, run by "php -S": /rpc, and documents with /qualified and /unqualified elements.
class Calculator {
  function add($a, $b) { return $a + $b; }
  function div($a, $b) { return ['quotient' => intdiv($a, $b), 'rest' => $a % $b]; }
  function sort($list) { sort($list); return $list; }
}
class Mirror {
  function same($given) {
    $back = ['lines' => ['one', 'two', 'three']];
    foreach ($given as $name => $value) $back[$name . 'Back'] = $value;
    return $back;
  }
}

function operation($name, $style) {
  $encoding = $style == 'rpc' ? 'use="encoded" namespace="urn:x" encodingStyle="http://schemas.xmlsoap.org/soap/encoding/"' : 'use="literal"';
  return "<operation name='$name'><soap:operation soapAction='urn:x#$name'/><input><soap:body $encoding/></input><output><soap:body $encoding/></output></operation>";
}
function describe($kind, $address) {
  $style = $kind == 'rpc' ? 'rpc' : 'document';
  $messages = $ports = $bound = $types = '';
  if ($kind == 'rpc') {
    $types = '<xsd:schema targetNamespace="urn:x"><xsd:complexType name="Numbers"><xsd:complexContent><xsd:restriction base="soapenc:Array">
      <xsd:attribute ref="soapenc:arrayType" wsdl:arrayType="xsd:int[]"/></xsd:restriction></xsd:complexContent></xsd:complexType></xsd:schema>';
    $parts = ['add' => [['a' => 'xsd:int', 'b' => 'xsd:int'], ['sum' => 'xsd:int']],
              'div' => [['a' => 'xsd:int', 'b' => 'xsd:int'], ['quotient' => 'xsd:int', 'rest' => 'xsd:int']],
              'sort' => [['list' => 'tns:Numbers'], ['sorted' => 'tns:Numbers']]];
  } else {
    $given = ['text' => 'string', 'number' => 'double', 'count' => 'int', 'day' => 'date', 'hour' => 'time', 'flag' => 'boolean', 'bytes' => 'base64Binary'];
    $in = $out = '';
    foreach ($given as $name => $type) {
      $in .= "<xsd:element name='$name' type='xsd:$type'/>";
      $out .= "<xsd:element name='{$name}Back' type='xsd:$type'/>";
    }
    $out .= "<xsd:element name='missing' type='xsd:string' minOccurs='0'/><xsd:element name='lines' type='xsd:string' maxOccurs='unbounded'/>";
    $types = "<xsd:schema targetNamespace='urn:x' elementFormDefault='$kind'>";
    foreach (['same' => $in, 'sameResponse' => $out] as $name => $fields)
      $types .= "<xsd:element name='$name'><xsd:complexType><xsd:sequence>$fields</xsd:sequence></xsd:complexType></xsd:element>";
    $types .= '</xsd:schema>';
    $parts = ['same' => [['parameters' => 'tns:same'], ['parameters' => 'tns:sameResponse']]];
  }
  foreach ($parts as $operation => $both) {
    foreach (['In', 'Out'] as $i => $way) {
      $messages .= "<message name='$operation$way'>";
      foreach ($both[$i] as $name => $type)
        $messages .= "<part name='$name' " . ($kind == 'rpc' ? 'type' : 'element') . "='$type'/>";
      $messages .= '</message>';
    }
    $ports .= "<operation name='$operation'><input message='tns:{$operation}In'/><output message='tns:{$operation}Out'/></operation>";
    $bound .= operation($operation, $style);
  }
  return "<definitions name='X' targetNamespace='urn:x' xmlns:tns='urn:x' xmlns:xsd='http://www.w3.org/2001/XMLSchema'
    xmlns:soapenc='http://schemas.xmlsoap.org/soap/encoding/' xmlns:soap='http://schemas.xmlsoap.org/wsdl/soap/'
    xmlns:wsdl='http://schemas.xmlsoap.org/wsdl/' xmlns='http://schemas.xmlsoap.org/wsdl/'>
    <types>$types</types>$messages<portType name='XPort'>$ports</portType>
    <binding name='XBinding' type='tns:XPort'><soap:binding style='$style' transport='http://schemas.xmlsoap.org/soap/http'/>$bound</binding>
    <service name='X'><port name='XPort' binding='tns:XBinding'><soap:address location='$address'/></port></service></definitions>";
}

$kind = trim(parse_url($_SERVER['REQUEST_URI'], PHP_URL_PATH), '/');
$description = describe($kind, "http://{$_SERVER['HTTP_HOST']}/$kind");
if (isset($_GET['wsdl'])) {
  header('Content-Type: text/xml');
  exit($description);
}
$server = new SoapServer('data://text/xml;base64,' . base64_encode($description), ['cache_wsdl' => WSDL_CACHE_NONE]);
$server->setClass($kind == 'rpc' ? 'Calculator' : 'Mirror');
$server->handle();
