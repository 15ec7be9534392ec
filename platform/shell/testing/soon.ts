import { vi } from 'vitest';

const LIMIT_MS = 60_000;

/** Repeats a check until it passes. How long a window, a key press or the browser takes differs from machine to machine. */
export const soon = (check: () => unknown): Promise<unknown> => vi.waitFor(check, LIMIT_MS);
