/*
 * Opens the connection that a POP3 session talks over, plain or TLS, and returns the socket only
 * when it can be used. Both exported functions end in `ready`, where the connection event, an
 * error and a timer compete.
 */
import { connect as connectSocket, isIP, type Socket } from 'node:net';
import { connect as connectTls } from 'node:tls';
import { tlsOptions, type MailTimeouts, type MailServer } from '../connection/MailServer';

/** Waits until the socket is connected. Rejects if that takes longer than `connectMs`. */
function ready(
  socket: Socket,
  event: 'connect' | 'secureConnect',
  { connectMs }: MailTimeouts,
): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const late = () => socket.destroy(Object.assign(new Error('no connection'), { code: 'ETIMEDOUT' }));
    const timer = setTimeout(late, connectMs);
    // The `error` listener stays after the connection is made, so a later error does not end the
    // process; `reject` then has no effect.
    socket.once(event, () => resolve(socket)).on('error', reject);
    socket.once('close', () => clearTimeout(timer)).once(event, () => clearTimeout(timer));
  });
}

/** Opens a TLS connection, or switches an open `socket` to TLS. */
export function openTlsSocket(server: MailServer, patience: MailTimeouts, socket?: Socket): Promise<Socket> {
  const { hostname: host, port } = server;
  // Server name indication allows only host names, so an IP address is left out.
  const servername = isIP(host) ? undefined : host;
  return ready(
    connectTls({ host, port, servername, socket, ...tlsOptions(server) }),
    'secureConnect',
    patience,
  );
}

export const openSocket = (server: MailServer, patience: MailTimeouts): Promise<Socket> =>
  server.connectionType === 'ConnectionTypeTLS'
    ? openTlsSocket(server, patience)
    : ready(connectSocket(server.port, server.hostname), 'connect', patience);
