/**
 * An OCSP and a time stamp server in a separate process. They sign with platform/crypto, because starting openssl for each
 * response would take most of the processor time.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { hashBytes } from '../platform/crypto/algorithms/hash';
import {
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  readBer,
  readWhole,
} from '../platform/crypto/asn1/ber';
import {
  der,
  derInteger,
  derNull,
  derOctets,
  derOid,
  derSequence,
  derSetOf,
  timeText,
} from '../platform/crypto/asn1/der';
import { joinBytes } from '../platform/crypto/bytes';
import { encodeCertificateId } from '../platform/crypto/cms/certificateId';
import { encodeAttribute } from '../platform/crypto/cms/evidence';
import { encodeSignedData } from '../platform/crypto/cms/signedData';
import { AttributeOid, readSignerInfo } from '../platform/crypto/cms/signerInfo';
import { digestAlgorithmOf, signingCertificateValue } from '../platform/crypto/cms/signingCertificate';
import { parsePkcs8, signWith, type PrivateKey } from '../platform/crypto/keys/privateKey';
import { testWorld } from '../platform/crypto/test/openssl';
import { buildOcspRequest } from '../platform/crypto/trust/ocsp';
import { parseCertificate, type CertificateData } from '../platform/crypto/x509/certificate';

const TOKEN_INFO = '1.2.840.113549.1.9.16.1.4';
let serial = 1;

function stamp(query: Uint8Array, service: CertificateData, key: PrivateKey): Uint8Array {
  const fields = childrenOf(readWhole(query, Tag.sequence));
  const nonce = fields.slice(2).find(({ tag }) => tag === Tag.integer);
  const time = der(Tag.generalizedTime, Buffer.from(timeText(new Date())));
  const info = derSequence(
    derInteger(1),
    derOid('1.2.3.4.1'),
    expectTag(fields[1], Tag.sequence).raw,
    derInteger(serial++),
    time,
    ...(nonce ? [nonce.raw] : []),
  );
  const signed = derSetOf([
    encodeAttribute(AttributeOid.contentType, derOid(TOKEN_INFO)),
    encodeAttribute(AttributeOid.messageDigest, derOctets(hashBytes('zode256', info))),
    encodeAttribute(AttributeOid.signingCertificateV2, signingCertificateValue(service, 'zode256')),
  ]);
  const signer = derSequence(
    derInteger(1),
    encodeCertificateId(service),
    digestAlgorithmOf('zode256'),
    der(constructedContextTag(0), readBer(signed).body),
    derSequence(derOid('1.2.643.7.1.1.1.1'), derNull()),
    derOctets(signWith(key, signed)),
  );
  const token = encodeSignedData(
    {
      version: 3,
      digestAlgorithms: [digestAlgorithmOf('zode256')],
      contentType: TOKEN_INFO,
      content: { kind: 'bytes', bytes: info },
      certificates: [service.der],
      revocationLists: [],
      certificateField: der(constructedContextTag(0), service.der),
      revocationField: new Uint8Array(),
      signers: [readSignerInfo(readBer(signer))],
    },
    'DER',
  );
  return derSequence(derSequence(derInteger(0)), token);
}

interface Order {
  readonly service: string;
  readonly key: string;
  readonly ocspAnswer: string;
}

/** Runs the servers in the process that `startServices` has started. */
export function answerAsServices(): void {
  process.once('message', ({ service, key, ocspAnswer }: Order) => {
    const bytes = (text: string) => Uint8Array.from(Buffer.from(text, 'base64'));
    const certificate = parseCertificate(bytes(service));
    const privateKey = parsePkcs8(bytes(key));
    const server = createServer((request, response) => {
      const parts: Buffer[] = [];
      request.on('data', (part: Buffer) => parts.push(part));
      request.on('end', () => {
        const isStamp = request.url === '/stamp';
        response.end(isStamp ? stamp(joinBytes(parts), certificate, privateKey) : bytes(ocspAnswer));
      });
    }).listen(0, '127.0.0.1', () => process.send!((server.address() as AddressInfo).port));
  });
}

/** Starts both servers, and returns their URLs. The OCSP server only knows the certificate `subject`. */
export async function startServices(subject: Uint8Array) {
  const { issuer, ocspResponder, stampService } = testWorld();
  const [certificate, authority] = [subject, issuer.certificate].map(parseCertificate);
  const request = buildOcspRequest({ certificate: certificate!, issuer: authority! });
  const text = (bytes: Uint8Array) => Buffer.from(bytes).toString('base64');
  const child = fork(process.argv[1]!);
  child.send({
    service: text(stampService.certificate),
    key: text(stampService.key),
    ocspAnswer: text(issuer.answerOcsp(request, ocspResponder)),
  } satisfies Order);
  const [port] = (await once(child, 'message')) as [number];
  const address = `http://127.0.0.1:${port}`;
  return { TSP: `${address}/stamp`, OCSP: `${address}/ocsp`, close: () => child.kill() };
}
