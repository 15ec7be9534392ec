/*
 * Orders the layouts of the tables by number, and keeps the stored number in the `tableVersion`
 * row of `user_params`. Two versions can be compared with `<`, as long as minor, patch and build
 * each stay below 100. A missing row reads as 0, which is below all versions here.
 */
import type { Store } from './Store';

/** Version of the tables: major * 1,000,000 + minor * 10,000 + patch * 100 + build. */
export const TABLE_VERSION_3_2_9 = 3_020_900;
export const TABLE_VERSION_3_3_0 = 3_030_000;
export const TABLE_VERSION_3_3_4 = 3_030_400;
export const TABLE_VERSION_3_3_5 = 3_030_500;
export const TABLE_VERSION_3_3_11 = 3_031_100;
export const TABLE_VERSION_3_3_13 = 3_031_300;
/**
 * 3 * 1,000,000 + 3 * 10,000 + 13 * 100 + 1 = 3,031,301, which lies between 3.3.13 and 3.4.3.
 */
export const TABLE_VERSION_3_3_13_01 = 3_031_301;
export const TABLE_VERSION_3_4_3 = 3_040_300;
export const TABLE_VERSION_3_5_1 = 3_050_100;
export const TABLE_VERSION_3_5_3 = 3_050_300;
export const TABLE_VERSION_3_5_5 = 3_050_501;
export const TABLE_VERSION_3_7_5 = 3_070_500;
export const TABLE_VERSION_3_7_8 = 3_070_800;
export const TABLE_VERSION_CURRENT = TABLE_VERSION_3_7_8;

export function isTableExists(store: Store, name: string): boolean {
  return (
    store.executeQuery(`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?`, false, name).length >
    0
  );
}

/** Returns the stored version, or 0. */
export function getTableVersion(store: Store, isThrowing = false): number {
  const query = `SELECT value FROM user_params WHERE name = 'tableVersion'`;
  const [row] = store.executeQuery<{ value: string | null }>(query, isThrowing);
  // Without a row, `Number` gives NaN, and `|| 0` turns that into 0.
  return Number(row?.value) || 0;
}

export function setTableVersion(store: Store, version: number): void {
  // The upsert relies on `name` being unique, and keeps a single row however often it runs.
  store.run(
    `INSERT INTO user_params (name, value) VALUES ('tableVersion', ?) ON CONFLICT (name) DO UPDATE SET value = excluded.value`,
    String(version),
  );
}
