import { JournalWriter } from './JournalWriter';

/** One of several processes that write at once: file, name of the process, number of lines. */
const [file = '', name, lines] = process.argv.slice(2);
const journal = new JournalWriter(file, () => ({ maxsize: 64 }));
for (let number = 0; number < Number(lines); number++) journal.info({ title: `${name} ${number}` });
