import { DataBase } from '.';

/** One of several processes that increment the same number. Arguments: database file, number of increments. */
const [file, times] = process.argv.slice(2);
const dataBase = new DataBase({ file, role: 'worker' });
const query = `SELECT value FROM user_params WHERE name = 'counter'`;
for (let time = 0; time < Number(times); time++)
  dataBase.transaction(() => {
    const [row] = dataBase.executeQuery<{ value: string }>(query, true);
    const command = `UPDATE user_params SET value = ? WHERE name = 'counter'`;
    dataBase.executeCommand(command, true, Number(row?.value) + 1);
  });
