import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

/** Gives each test file its own home, temp and runtime folder. Must run before any module computes paths from these. */
const folder = mkdtempSync(join(tmpdir(), 'qt-'));
for (const [variable, name] of Object.entries({ HOME: 'home', TMPDIR: 'tmp', XDG_RUNTIME_DIR: 'run' })) {
  process.env[variable] = join(folder, name);
  mkdirSync(join(folder, name), { mode: 0o700 });
}

afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }));
