/*
 * Runs a real Radicale process for the calling code to talk to. Credentials and configuration go
 * into a fresh temporary folder, the server starts from them, and its log reveals the address on
 * which the returned functions then act. The caller has to await `stop` when done, since nothing
 * here ends the process otherwise.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeFetch } from '../../../../platform/http/makeFetch';

export const USER = 'анна';
/**
 * The colon is legal here because Basic credentials split at the first one, so a user name must
 * not contain any.
 */
export const PASSWORD = 'пароль: 1';
export const COLLEAGUE = 'отдел';

/** Starts a CardDAV server on loopback with one address book. Its users can open each other's address books. */
export async function startRadicale() {
  const folder = mkdtempSync(join(tmpdir(), 'radicale-'));
  writeFileSync(join(folder, 'users'), `${USER}:${PASSWORD}\n${COLLEAGUE}:${PASSWORD}\n`);
  // Port 0 makes the system pick a free port, so parallel runs do not collide.
  writeFileSync(
    join(folder, 'config'),
    `[server]
hosts = 127.0.0.1:0
max_content_length = 1000000000
[auth]
type = htpasswd
htpasswd_filename = ${folder}/users
htpasswd_encryption = plain
delay = 0
[rights]
type = authenticated
[storage]
filesystem_folder = ${folder}/data
[logging]
level = info
`,
  );
  const server = spawn('radicale', ['--config', join(folder, 'config')], {
    env: { ...process.env, PYTHONUNBUFFERED: '1' },
  });
  const port = await new Promise<string>((resolve, reject) => {
    // Collects the log because a line can arrive in pieces, and serves as the error text if the
    // server exits early.
    let said = '';
    server.stderr.setEncoding('utf8').on('data', (text: string) => {
      said += text;
      const [, found] = /Listening on '\[127.0.0.1\]:(\d+)/.exec(said) ?? [];
      if (found) resolve(found);
    });
    server.once('exit', () => reject(new Error(said))).once('error', reject);
  });
  const stop = async (): Promise<void> => {
    // Listens before the kill so that the exit cannot be missed.
    const ended = new Promise((resolve) => server.once('exit', resolve));
    if (server.exitCode === null && server.kill()) await ended;
  };
  const url = `http://127.0.0.1:${port}`;
  const fetchAs = (user: string) => makeFetch({ url, login: { user, password: PASSWORD } });
  const makeBook = (name: string, user = USER) =>
    fetchAs(user)(`${url}/${user}/${name}/`, {
      method: 'MKCOL',
      body: `<mkcol xmlns="DAV:" xmlns:c="urn:ietf:params:xml:ns:carddav"><set><prop>
        <resourcetype><collection/><c:addressbook/></resourcetype></prop></set></mkcol>`,
    });
  const removeBook = (name: string, user = USER) =>
    fetchAs(user)(`${url}/${user}/${name}/`, { method: 'DELETE' });
  await makeBook('book');
  return { url, makeBook, removeBook, stop };
}
