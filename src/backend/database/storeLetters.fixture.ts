import { writeSync } from 'node:fs';
import type { MessagePreview } from '../../types/messagePreview';
import { DataBase } from '.';

/** Stores letters until the process is killed. Prints the number of each letter once it is stored. */
const { file, letter, first } = JSON.parse(process.argv[2]!) as {
  file: string;
  letter: MessagePreview;
  first: number;
};
const dataBase = new DataBase({ file, role: 'worker' });
for (let number = first; ; number++) {
  const messageValue = { content: Buffer.from(`source ${number} `.repeat(400)) };
  const references = [`${number - 1}@test`];
  await dataBase.messageSave(
    { ...letter, UID: number, messageId: `${number}@test`, references, messageValue },
    false,
  );
  writeSync(1, `${number}\n`);
}
