import { open, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { SECTION } from '../../constants/sections';
import { linesOf } from '../../shared/text/journalEntries';
import type { JournalContents, JournalPart, JournalPartRequest } from '../../types/journal';
import { asErrorMsg } from '../failure';
import { BLOCK_BYTES, blocksOf, LINE_END } from './blocksOf';
import { getLastJournalFilename } from './lastJournalFile';

const READING = { service: SECTION.program, operation: 'Чтение журнала' };

/**
 * Returns the newest entries of a journal file, by default the current one; `readJournalPart` returns the older ones. If a line
 * is damaged, returns the entries before it together with an error.
 */
export async function readJournalFile(filepath?: string): Promise<JournalContents> {
  const failed = (error: unknown, title: string) =>
    asErrorMsg(error, 'readJournalFile', { ...READING, title });
  try {
    const path = filepath || (await getLastJournalFilename());
    const { size, mtime } = await stat(path);
    const { lineCount, end, damage } = await checkLines(path);
    const facts = { path, size, mtime };
    return {
      data: { filepath: path, facts, lineCount, newest: await readJournalPart({ filepath: path, end }) },
      ...(damage !== undefined && { errorMsg: failed(damage, 'Ошибка чтения журнала') }),
    };
  } catch (error) {
    return { errorMsg: failed(error, 'Не удалось прочитать журнал') };
  }
}

/** Counts the valid lines before the first damaged one. `end` is the byte offset after the last of them. */
async function checkLines(path: string): Promise<{ lineCount: number; end: number; damage?: unknown }> {
  let [lineCount, end] = [0, 0];
  for await (const block of blocksOf(path)) {
    const lines = linesOf(block.toString());
    let sound = 0;
    try {
      for (; sound < lines.length; sound++) checkEntry(lines[sound]!);
    } catch (damage) {
      return { lineCount: lineCount + sound, end: end + lengthOfLines(block, sound), damage };
    }
    lineCount += sound;
    end += block.length;
  }
  return { lineCount, end };
}

function checkEntry(line: string): void {
  if (line.trim() === '') return;
  const entry: unknown = JSON.parse(line);
  if (typeof entry !== 'object' || entry === null) throw new Error(`no entry: ${line}`);
}

function lengthOfLines(block: Buffer, count: number): number {
  let length = 0;
  for (let line = 0; line < count; line++) length = block.indexOf(LINE_END, length) + 1;
  return length;
}

/** Returns about 512 KB of complete lines before `end`, or more if a line is longer. They are compressed with gzip. */
export async function readJournalPart({ filepath, end }: JournalPartRequest): Promise<JournalPart> {
  const file = await open(filepath);
  try {
    for (let size = BLOCK_BYTES; ; size *= 2) {
      const begin = Math.max(0, end - size);
      const { buffer, bytesRead } = await file.read(Buffer.alloc(end - begin), 0, end - begin, begin);
      const from = begin === 0 ? 0 : buffer.indexOf(LINE_END) + 1;
      if (begin > 0 && (from === 0 || from === bytesRead)) continue;
      const bytes = await promisify(gzip)(buffer.subarray(from, bytesRead), { level: 1 });
      return { bytes, start: begin + from };
    }
  } finally {
    await file.close();
  }
}
