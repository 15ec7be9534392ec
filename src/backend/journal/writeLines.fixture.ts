import { JournalWriter } from './JournalWriter';

/** Test process that writes to a journal at the same time as others. Arguments: journal file, process name, number of lines. */
const [file = '', name, lines] = process.argv.slice(2);
const journal = new JournalWriter(file, () => ({ maxsize: 64 }));
for (let number = 0; number < Number(lines); number++) journal.info({ title: `${name} ${number}` });
