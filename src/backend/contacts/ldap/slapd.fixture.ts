/*
 * Runs a throwaway slapd process on loopback, filled with given entries. Callers build LDIF texts
 * with `person` or `ldif` and pass them to `startSlapd`, which writes a configuration into a new
 * temporary folder, loads the entries while no server runs, and then starts one on a free port. It
 * returns once the port accepts connections; the caller has to call `stop` to end the process.
 */
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export const BASE = 'dc=office,dc=ru';
export const ADMIN = `cn=Администратор,${BASE}`;
export const PASSWORD = 'тайна';

const freePort = (): Promise<number> =>
  new Promise((resolve) => {
    // Port 0 lets the system choose. The port is handed out only after closing, so that slapd can
    // bind it.
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as AddressInfo;
      server.close(() => resolve(port));
    });
  });

const isListening = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1', () => resolve(true)).on('error', () => resolve(false));
    socket.unref().once('connect', () => socket.destroy());
  });

type Values = Readonly<Record<string, string | Uint8Array | readonly string[]>>;

/**
 * The double colon marks a base64 value, so Cyrillic text, line breaks and picture bytes all fit
 * on one line.
 */
const lineOf = ([name, value]: [string, string | Uint8Array]): string =>
  `${name}:: ${Buffer.from(value).toString('base64')}`;

/** An entry in LDIF (RFC 2849). */
export const ldif = (dn: string, values: Values): string =>
  [
    lineOf(['dn', dn]),
    ...Object.entries(values).flatMap(([name, value]) =>
      (Array.isArray(value) ? (value as string[]) : [value as string]).map((one) => lineOf([name, one])),
    ),
    '',
  ].join('\n');

/**
 * Escapes "," and "+" in the name only: "Ким, Анна" gives "cn=Ким\, Анна,…", while `cn` stays as
 * typed. `more` comes last and can replace the defaults.
 */
export const person = (cn: string, unit: string, more: Values = {}): string =>
  ldif(`cn=${cn.replace(/[,+]/g, '\\$&')},${unit}`, { objectClass: 'inetOrgPerson', cn, sn: cn, ...more });

/** Starts a directory server on loopback. `settings` are more lines for the database section of its configuration. */
export async function startSlapd(entries: readonly string[], settings = '') {
  const folder = mkdtempSync(join(tmpdir(), 'slapd-'));
  const config = join(folder, 'slapd.conf');
  mkdirSync(join(folder, 'data'));
  writeFileSync(
    config,
    `${['core', 'cosine', 'inetorgperson'].map((name) => `include /etc/ldap/schema/${name}.schema`).join('\n')}
modulepath /usr/lib/ldap
moduleload back_mdb
database mdb
suffix "${BASE}"
rootdn "${ADMIN}"
rootpw ${PASSWORD}
directory ${folder}/data
maxsize 1073741824
dbnosync
index modifyTimestamp eq
${settings}
`,
  );
  const root = ldif(BASE, { objectClass: ['dcObject', 'organization'], dc: 'office', o: 'Завод' });
  const slapd = '/usr/sbin/slapd';
  // The root goes first, because the other entries lie beneath it.
  execFileSync('/usr/sbin/slapadd', ['-q', '-f', config], { input: [root, ...entries].join('\n') });
  const port = await freePort();
  // With `-d`, slapd stays in the foreground, so `server` is the process that `stop` ends.
  const server = spawn(slapd, ['-d', '0', '-f', config, '-h', `ldap://127.0.0.1:${port}`]);
  let said = '';
  server.stderr.on('data', (text: Buffer) => (said += text.toString()));
  while (!(await isListening(port))) {
    // Without this check, a rejected configuration would keep the loop waiting forever.
    if (server.exitCode !== null) throw new Error(`slapd: ${said}`);
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  const stop = async (): Promise<void> => {
    // Listens before the signal is sent, so the exit cannot be missed.
    const ended = new Promise((resolve) => server.once('exit', resolve));
    if (server.exitCode === null && server.kill()) await ended;
  };
  return { port: String(port), stop };
}
