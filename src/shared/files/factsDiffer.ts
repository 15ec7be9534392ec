import type { FileFacts } from '../../types/fileInfo';

type Fact = 'size' | 'mtime' | 'ctime';

/** Times become ISO texts when a record is sent to another process. */
const asNumber = (fact: number | Date | string): number =>
  typeof fact === 'number' ? fact : new Date(fact).getTime();

/** Whether a file has changed since `noted` was recorded. Skips facts that one of the records lacks. */
export const factsDiffer = (
  noted: FileFacts,
  now: FileFacts,
  facts: readonly Fact[] = ['size', 'mtime', 'ctime'],
): boolean =>
  facts.some((fact) => {
    const [before, after] = [noted[fact], now[fact]];
    return before !== undefined && after !== undefined && asNumber(before) !== asNumber(after);
  });
