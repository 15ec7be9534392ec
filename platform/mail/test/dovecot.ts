import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import type { Holder } from '../../crypto/test/openssl';
import type { MailServer } from '../connection/MailServer';
import { freePort, waitForPort } from './ports';

export interface DovecotOptions {
  /** Replaces the capabilities that the server announces. "IMAP4rev1" alone stands for the oldest servers. */
  readonly capabilities?: string;
  readonly tls?: Holder;
  /** More settings. They come last, so they override the others. */
  readonly settings?: string;
  /** Path of openssl settings with the ZODE engine. The server then only accepts the ZODE cipher suites. */
  readonly engineSettings?: string;
}

const ENDPOINTS = ['imap', 'imaps', 'pop3', 'pop3s'] as const;
type Ports = Record<(typeof ENDPOINTS)[number], number>;

export const PASSWORD = 'secret';

/** A real IMAP and POP3 server on loopback, with its own folder. Each user name has a mailbox. */
export class Dovecot {
  private constructor(
    readonly folder: string,
    private readonly ports: Ports,
    private readonly child: ChildProcess,
  ) {}

  static async start(options: DovecotOptions = {}): Promise<Dovecot> {
    const folder = mkdtempSync(join(tmpdir(), 'dovecot-'));
    const ports = {} as Ports;
    for (const endpoint of ENDPOINTS) ports[endpoint] = await freePort();
    const file = join(folder, 'dovecot.conf');
    writeFileSync(file, settings(folder, ports, options));
    const { engineSettings } = options;
    const env = { ...process.env, ...(engineSettings && { OPENSSL_CONF: engineSettings }) };
    const child = spawn('/usr/sbin/dovecot', ['-F', '-c', file], {
      env,
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    // Stops the server if a test fails before `stop`. The test runner ends its processes with SIGTERM.
    process.once('exit', () => child.kill()).once('SIGTERM', () => process.exit());
    // The server opens its ports one after another.
    for (const endpoint of ENDPOINTS) {
      if (options.tls || !endpoint.endsWith('s')) await waitForPort(ports[endpoint]);
    }
    return new Dovecot(folder, ports, child);
  }

  /** Returns the settings with which a session logs in as this user. */
  server(
    username: string,
    protocol: 'imap' | 'pop3' = 'imap',
    changes: Partial<MailServer> = {},
  ): MailServer {
    const isDirect = changes.connectionType === 'ConnectionTypeTLS';
    return {
      hostname: 'localhost',
      port: this.ports[isDirect ? (`${protocol}s` as const) : protocol],
      username,
      password: PASSWORD,
      connectionType: 'ConnectionTypeClear',
      checkCertificateEnabled: true,
      strictZode: false,
      trustedRoots: [],
      ...changes,
    };
  }

  /** Gives the letters of an inbox new UIDs, like a server restored from a backup. No session may be open for it. */
  renumber(username: string): void {
    this.forget(username, /^dovecot(-uidlist|\.index)/);
  }

  /** Restarts the MODSEQ of an inbox. The letters keep their UIDs. */
  rebuildIndexes(username: string): void {
    this.forget(username, /^dovecot\.index/);
  }

  private forget(username: string, files: RegExp): void {
    const mailbox = join(this.folder, 'mail', username);
    for (const name of readdirSync(mailbox)) if (files.test(name)) rmSync(join(mailbox, name));
  }

  /** The error log of the server. */
  log = (): string => readFileSync(join(this.folder, 'log'), 'utf8');

  async stop(): Promise<void> {
    const ended = new Promise((resolve) => this.child.once('exit', resolve));
    this.child.kill();
    await ended;
    rmSync(this.folder, { recursive: true, force: true });
  }
}

const ENGINE_SUITES =
  'GOST2012-KUZNYECHIK-KUZNYECHIKOMAC:GOST2012-MAGMA-MAGMAOMAC:GOST2012-GOST8912-GOST8912';

function settings(
  folder: string,
  ports: Ports,
  { capabilities, tls, settings: others = '', engineSettings }: DovecotOptions,
): string {
  const { username, uid } = userInfo();
  // If root starts the server, it runs as the users of the Debian package. Other users can only run it as themselves.
  const [internal, login] = uid === 0 ? ['dovecot', 'dovenull'] : [username, username];
  // Not every user has a group of the same name.
  const group = uid === 0 ? internal : execFileSync('id', ['-gn'], { encoding: 'utf8' }).trim();
  for (const name of ['run', 'state', 'mail']) mkdirSync(join(folder, name));
  writeFileSync(join(folder, 'log'), '');
  if (uid === 0) {
    execFileSync('chown', ['-R', internal, folder]);
    // The user of the server needs access to all parent folders.
    for (let above = dirname(folder); above.length > 4; above = dirname(above)) chmodSync(above, 0o711);
  }
  const listener = (name: keyof Ports) =>
    `inet_listener ${name} {\n port = ${ports[name]}\n ssl = ${name.endsWith('s') ? 'yes' : 'no'}\n}`;
  return `
base_dir = ${folder}/run
state_dir = ${folder}/state
log_path = ${folder}/log
listen = 127.0.0.1
protocols = imap pop3
default_internal_user = ${internal}
default_internal_group = ${group}
default_login_user = ${login}
mail_location = maildir:${folder}/mail/%u
first_valid_uid = 1
passdb {
  driver = static
  args = password=${PASSWORD}
}
userdb {
  driver = static
  args = uid=${internal} gid=${group} home=${folder}/mail/%u
}
service anvil {
  chroot =
}
service imap-login {
  chroot =
  ${listener('imap')}
  ${listener('imaps')}
}
service pop3-login {
  chroot =
  ${listener('pop3')}
  ${listener('pop3s')}
}
namespace inbox {
  inbox = yes
  separator = /
  mailbox Sent {
    auto = create
    special_use = \\Sent
  }
  mailbox Drafts {
    auto = create
    special_use = \\Drafts
  }
  mailbox Trash {
    auto = create
    special_use = \\Trash
  }
}
protocol imap {
  mail_max_userip_connections = 100
  ${capabilities ? `imap_capability = ${capabilities}` : ''}
}
ssl = ${tls ? 'yes' : 'no'}
${tls ? `ssl_cert = <${tls.certificateFile}\nssl_key = <${tls.keyFile}` : ''}
${engineSettings ? `import_environment = OPENSSL_CONF\nssl_cipher_list = ${ENGINE_SUITES}\nssl_min_protocol = TLSv1.2` : ''}
${others}
`;
}
