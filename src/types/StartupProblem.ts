/** A problem that keeps the program from starting, shown on a page of its own. */
export interface StartupProblem {
  readonly title: string;
  readonly reason: string;
  /** The file or folder with the problem. */
  readonly path?: string;
  /** Date of the database backup that the user can return to: "3 мая 2026 г.". */
  readonly copyOf?: string;
  /**
   * What the user can do besides quitting. "takeCopy" restores the backup. "setAside" renames the database file and starts with
   * an empty database. "beginAnew" replaces "setAside" if the database file is missing.
   */
  readonly ways: readonly ('retry' | 'setAside' | 'beginAnew' | 'takeCopy')[];
}
