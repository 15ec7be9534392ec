/*
 * Builds a private desktop step by step: the X server, then the message bus, then a client
 * connection, and last the window manager, which needs the display. The same client connection
 * later reads pixels for colours and screenshots. The programs are kept in the order of their
 * start, so that stopping can go backwards, and the temporary home folder is deleted at the end.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import x11, { type XDisplay } from 'x11';

export interface TestDisplay {
  /** Environment variables for programs on this display: DISPLAY, the message bus, and separate user folders. */
  readonly env: { readonly [name: string]: string };
  /** The colour of a pixel as 0xRRGGBB. Where there is no window, it is 0 (black). */
  colorAt(x: number, y: number): Promise<number>;
  /** Saves the whole screen as a PNG file. */
  screenshot(file: string): Promise<void>;
  /**
   * Call it once: a second call would wait for exit events that have already happened.
   */
  stop(): Promise<void>;
}

/** Starts an invisible screen with a window manager and a message bus, for tests of real windows. */
export async function startDisplay(size = '1600x1000'): Promise<TestDisplay> {
  const home = mkdtempSync(join(tmpdir(), 'display-'));
  const children: ChildProcess[] = [];
  const start = async (program: string, args: string[], env = {}): Promise<string> => {
    // Each program writes its address to file descriptor 3 when it is ready.
    const child = spawn(program, args, {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
      env: { ...process.env, ...env },
    });
    children.push(child);
    return new Promise((resolve, reject) => {
      child.on('error', reject);
      // Matters only before the address arrives. Once the promise is resolved, a later exit
      // changes nothing.
      child.on('exit', (code) => reject(new Error(`${program} ended (code ${code})`)));
      child.stdio[3]?.once('data', (text: Buffer) => resolve(text.toString().trim()));
    });
  };

  // Xvfb picks a free display number itself and writes it to descriptor 3; "99" becomes the
  // DISPLAY ":99".
  const number = await start('Xvfb', ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp']);
  const bus = await start('dbus-daemon', ['--session', '--nofork', '--print-address=3']);
  const env = {
    DISPLAY: `:${number}`,
    DBUS_SESSION_BUS_ADDRESS: bus,
    HOME: home,
    XDG_DATA_HOME: join(home, 'data'),
    XDG_CONFIG_HOME: join(home, 'config'),
    XDG_CACHE_HOME: join(home, 'cache'),
    XDG_RUNTIME_DIR: home,
  };
  const display = await new Promise<XDisplay>((resolve, reject) => {
    x11.createClient({ display: env.DISPLAY }, (error, result) => (error ? reject(error) : resolve(result)));
  });
  const { client, screen } = display;
  const [{ root, pixel_width: width, pixel_height: height } = { root: 0, pixel_width: 0, pixel_height: 0 }] =
    screen;
  // Listens before openbox starts, so its first property change on the root window, the sign that
  // it is at work, cannot be missed.
  const managed = new Promise<void>((resolve) => {
    client.ChangeWindowAttributes(root, { eventMask: x11.eventMask.PropertyChange });
    client.on('event', (event) => {
      if (event.name === 'PropertyNotify') resolve();
    });
  });
  children.push(spawn('openbox', [], { stdio: 'ignore', env: { ...process.env, ...env } }));
  await managed;

  return {
    env,
    colorAt: (x, y) =>
      new Promise((resolve, reject) => {
        // Format 2 is ZPixmap. The bytes come as blue, green, red, so 30 20 10 (hex) read as
        // little-endian gives 0x102030.
        client.GetImage(2, root, x, y, 1, 1, 0xffffffff, (error, image) => {
          if (error) reject(error);
          else resolve(image.data.readUIntLE(0, 3));
        });
      }),
    screenshot: (file) =>
      new Promise((resolve, reject) => {
        client.GetImage(2, root, 0, 0, width, height, 0xffffffff, (error, image) => {
          if (error) return reject(error);
          writeFileSync(file, png(width, height, image.data));
          resolve();
        });
      }),
    async stop() {
      client.terminate();
      // Last started, first stopped, so the X server outlives the window manager. Each exit is
      // awaited, so no program still uses the home folder when it is deleted.
      for (const child of children.reverse()) {
        const ended = new Promise((resolve) => child.once('exit', resolve));
        child.kill();
        await ended;
      }
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Encodes a PNG file. Each pixel comes as blue, green, red and an unused byte. */
function png(width: number, height: number, pixels: Buffer): Buffer {
  // Each row has one leading filter byte and three bytes per pixel: 7 bytes for a width of 2. The
  // filter byte stays 0, meaning no filter, and `to++` skips it.
  const rows = Buffer.alloc((width * 3 + 1) * height);
  for (let y = 0, to = 0, from = 0; y < height; y++) {
    to++;
    for (let x = 0; x < width; x++, from += 4) {
      rows[to++] = pixels[from + 2] ?? 0;
      rows[to++] = pixels[from + 1] ?? 0;
      rows[to++] = pixels[from] ?? 0;
    }
  }
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  // 8 bits per channel and colour type 2, which is RGB without alpha. The remaining three bytes
  // stay 0: standard compression and filtering, no interlacing.
  head.set([8, 2], 8);
  const signature = Buffer.from('89504e470d0a1a0a', 'hex');
  return Buffer.concat([signature, chunk('IHDR', head), chunk('IDAT', deflateSync(rows)), chunk('IEND')]);
}

/**
 * Lays out length, type, data and checksum. The length counts only the data, while the checksum
 * also covers the type, so an empty IEND still takes 12 bytes.
 */
function chunk(type: string, data = Buffer.alloc(0)): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  let crc = 0xffffffff;
  for (const byte of body) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1;
  }
  const result = Buffer.alloc(body.length + 8);
  result.writeUInt32BE(data.length, 0);
  body.copy(result, 4);
  // XOR yields a signed number in JavaScript; `>>> 0` makes it unsigned, as writeUInt32BE throws
  // on negative values.
  result.writeUInt32BE((crc ^ 0xffffffff) >>> 0, body.length + 4);
  return result;
}
