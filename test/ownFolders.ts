import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

/** Gives every test file a home, temp and runtime folder of its own, before anything computes a path from them. */
const folder = mkdtempSync(join(tmpdir(), 'qt-'));
for (const [variable, name] of Object.entries({ HOME: 'home', TMPDIR: 'tmp', XDG_RUNTIME_DIR: 'run' })) {
  process.env[variable] = join(folder, name);
  mkdirSync(join(folder, name), { mode: 0o700 });
}

afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }));
