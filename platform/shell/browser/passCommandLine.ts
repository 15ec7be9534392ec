import { connect } from 'node:net';
import { join } from 'node:path';

const ANSWER_LIMIT_MS = 2000;

/**
 * Sends a command line to the browser that uses this profile. Starting its program again does the
 * same, but much more slowly. Resolves to false if the browser has not accepted it.
 */
export function passCommandLine(profileFolder: string, words: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(join(profileFolder, 'SingletonSocket'));
    let reply = '';
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
    socket.on('data', (text) => (reply += text.toString()));
    socket.on('error', () => {});
    socket.on('close', () => resolve(reply === 'ACK'));
    socket.end(['START', process.cwd(), ...words].join('\0'));
  });
}
