/** A web service on loopback. */
import { readFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { TestAuthority, type Holder } from '../../../platform/crypto/test/openssl';

export interface Heard {
  readonly url: string;
  readonly method?: string;
  readonly id?: string;
  readonly params: Record<string, unknown>;
}

type Reply = (heard: Heard, response: ServerResponse) => unknown;

/** The URL contains the id of the command, which may be long. */
const LONGEST_ADDRESS = 4 * 1024 ** 2;
const SERVER = ['subjectAltName = IP:127.0.0.1', 'extendedKeyUsage = serverAuth'];
export const authority = new TestAuthority({ subject: '/CN=Удостоверяющий центр', key: 'ec' });

export const aServerCertificate = (extensions: readonly string[] = SERVER, issuer = authority): Holder =>
  issuer.issue({ subject: '/CN=Площадка', key: 'ec', extensions });

const filesOf = ({ certificateFile, keyFile }: Holder) => ({
  cert: readFileSync(certificateFile),
  key: readFileSync(keyFile),
});

/** Records every request. `reply` returns the JSON of the response, or undefined if it writes the response itself. */
export async function aService(reply: Reply, holder = aServerCertificate()) {
  const heard: Heard[] = [];
  const server = createServer({ ...filesOf(holder), maxHeaderSize: LONGEST_ADDRESS }, (request, response) => {
    const parts: Buffer[] = [];
    request.on('data', (part: Buffer) => parts.push(part));
    request.on('end', () => {
      const body = Buffer.concat(parts).toString() || '{}';
      const message = { url: request.url!, ...(JSON.parse(body) as Omit<Heard, 'url'>) };
      heard.push(message);
      const answer = reply(message, response);
      if (answer !== undefined) response.end(JSON.stringify(answer));
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // The test process can end while the server is running.
  server.unref();
  return {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    heard,
    methods: () => heard.map(({ method }) => method),
    changeCertificate: (to: Holder) => server.setSecureContext(filesOf(to)),
  };
}
