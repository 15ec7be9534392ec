/*
 * Picks the System once, at import; platforms other than Windows and macOS get linux.
 */
import { linux } from './linux/linux';
import { mac } from './mac/mac';
import type { System } from './System';
import { windows } from './windows/windows';

const SYSTEMS: Partial<Record<NodeJS.Platform, System>> = { win32: windows, darwin: mac };

export const thisSystem = SYSTEMS[process.platform] ?? linux;
