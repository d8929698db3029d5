<?php
// Calls the sample's services: service_client.php PORT, prints what they answer.
$port = $argv[1];
$wsdl = new SoapClient("http://localhost:$port/ZvWSDL", ['cache_wsdl' => WSDL_CACHE_NONE]);
$names = fn($answer) => implode(',', (array)$answer);
echo $wsdl->PhoneOf('Firm 007'), ' ', $names($wsdl->PeopleOf(7)), "\n";
foreach ([SOAP_1_1, SOAP_1_2] as $version) {
  $plain = new SoapClient(null, ['location' => "http://localhost:$port/ZvSOAP/",
                                 'uri' => 'urn:x', 'soap_version' => $version]);
  echo $plain->PhoneOf(new SoapParam('Firm 007', 'name')), ' ',
      $names($plain->PeopleOf(new SoapParam(7, 'firm'))), "\n";
  foreach (['Fails', 'Refuses', 'Report'] as $method) {
    try {
      $plain->__soapCall($method, []);
      echo "no fault\n";
    } catch (SoapFault $fault) {
      echo $method, ': ', $fault->faultcode, ' ', $fault->getMessage(), "\n";
    }
  }
}
