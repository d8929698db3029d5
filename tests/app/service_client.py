"""Calls the sample's services: service_client.py PORT, prints what they answer."""
import sys

import zeep

client = zeep.Client(f"http://localhost:{sys.argv[1]}/ZvWSDL/DOC")
names = client.service.PeopleOf(7)
print(client.service.PhoneOf("Firm 007"), ",".join(getattr(names, "item", names)))
try:
    client.service.Refuses()
except zeep.exceptions.Fault as fault:
    print(fault.code, fault.message)
