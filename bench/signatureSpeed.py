"""Prints the microseconds that OpenSSL takes to sign and to verify a digest. Arguments: KEY.pem, digest length, seconds."""
import ctypes
import sys
import time

crypto = ctypes.CDLL("libcrypto.so.3")
for name in ("BIO_new_file", "PEM_read_bio_PrivateKey", "EVP_PKEY_CTX_new"):
    getattr(crypto, name).restype = ctypes.c_void_p

LOAD_CONFIG = 0x40
crypto.OPENSSL_init_crypto(ctypes.c_uint64(LOAD_CONFIG), None)
path, length, seconds = sys.argv[1].encode(), int(sys.argv[2]), float(sys.argv[3])
file = ctypes.c_void_p(crypto.BIO_new_file(path, b"r"))
key = ctypes.c_void_p(crypto.PEM_read_bio_PrivateKey(file, None, None, None))
assert key.value, "The key cannot be read"
context = ctypes.c_void_p(crypto.EVP_PKEY_CTX_new(key, None))
digest = bytes(range(length))
signature = ctypes.create_string_buffer(256)
size = ctypes.c_size_t(256)


def speed(start, work):
    assert start(context) == 1
    count, begin = 0, time.perf_counter()
    while time.perf_counter() - begin < seconds:
        for _ in range(20):
            assert work() == 1
        count += 20
    return (time.perf_counter() - begin) / count * 1e6


def sign():
    size.value = 256
    return crypto.EVP_PKEY_sign(context, signature, ctypes.byref(size), digest, ctypes.c_size_t(length))


def verify():
    return crypto.EVP_PKEY_verify(context, signature, size, digest, ctypes.c_size_t(length))


print(speed(crypto.EVP_PKEY_sign_init, sign), speed(crypto.EVP_PKEY_verify_init, verify))
