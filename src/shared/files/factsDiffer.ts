import type { FileFacts } from '../../types/fileInfo';

type Fact = 'size' | 'mtime' | 'ctime';

/** Records that have crossed to another process hold times as ISO text. */
const asNumber = (fact: number | Date | string): number =>
  typeof fact === 'number' ? fact : new Date(fact).getTime();

/** Whether a file is another one now than when it was noted. What was never noted is not compared. */
export const factsDiffer = (
  noted: FileFacts,
  now: FileFacts,
  facts: readonly Fact[] = ['size', 'mtime', 'ctime'],
): boolean =>
  facts.some((fact) => {
    const [before, after] = [noted[fact], now[fact]];
    return before !== undefined && after !== undefined && asNumber(before) !== asNumber(after);
  });
