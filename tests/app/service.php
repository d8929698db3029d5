<?php
// A service for the program's methods, run by "php -S". /12 speaks SOAP 1.2.
class Service {
  function same($value) { return $value; }
  function fails() { throw new SoapFault('Client', 'not <you>'); }
}
$version = str_contains($_SERVER['REQUEST_URI'], '12') ? SOAP_1_2 : SOAP_1_1;
$server = new SoapServer(null, ['uri' => 'urn:x', 'soap_version' => $version]);
$server->setClass('Service');
$server->handle();
