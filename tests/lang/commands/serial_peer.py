# The other end of a serial line: answers a text, a variable and a record with changed ones. Bytes that a
# line might swallow travel as two characters each, from "@" on.
import os
import sys

line = int(sys.argv[1])


def read(count):
    got = b""
    while len(got) < count:
        got += os.read(line, count - len(got))
    return got


def packed(data):
    return bytes(64 + half for byte in data for half in (byte >> 4, byte & 15))


def unpacked(text):
    return bytes((high - 64) << 4 | low - 64 for high, low in zip(text[::2], text[1::2]))


text = b""
while not text.endswith(b";"):
    text += read(1)
os.write(line, text.upper())

kind = read(1)
size = read(4)
number = int.from_bytes(unpacked(read(int.from_bytes(unpacked(size), "big"))), "big")
os.write(line, kind + size + packed((number * 2).to_bytes(4, "big")))

size = read(8)
record = unpacked(read(int.from_bytes(unpacked(size), "big")))
os.write(line, size + packed(record.replace(b"Rio", b"Ria")))
print(text.decode(), number, b"Rio" in record)
