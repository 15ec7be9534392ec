import { connect } from 'node:net';
import { join } from 'node:path';

const ANSWER_LIMIT_MS = 2000;

/**
 * Hands a command line to the browser that runs on this profile. A second start of its program does the same, but
 * takes longer than everything else about a new window. False when the browser has not taken it.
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
