import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import type { MailServer } from '../platform/mail/connection/MailServer';

/** Starts a proxy for the server that delays the data in each direction by `ms` milliseconds. */
export async function withLatency(server: MailServer, ms: number): Promise<MailServer> {
  const pass = (from: Socket, to: Socket) => {
    from.on('data', (piece) => void setTimeout(() => to.writable && to.write(piece), ms));
    from.on('close', () => void setTimeout(() => to.end(), ms));
    from.on('error', () => {});
  };
  const proxy = createServer((near) => {
    const far = connect(server.port, server.hostname);
    pass(near, far);
    pass(far, near);
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  return { ...server, port: (proxy.address() as AddressInfo).port };
}
