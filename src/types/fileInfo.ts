/** A time inside one process, or its ISO text once the record has crossed to another. */
export type Moment = Date | string;

/** One file as the document operations and the interface know it. */
export interface FileInfo {
  readonly path: string;
  readonly size: number;
  readonly name: string;
  readonly dirname: string;
  /** The last extension with its dot, or an empty text. */
  readonly extname: string;
  readonly mtime: Moment;
  readonly atime: Moment;
  readonly ctime: Moment;
  readonly birthtime: Moment;
  /** The file lies in a folder that goes with a tab or a letter: results beside it would go as well. */
  readonly fromTmpDir?: boolean;
}

/** What was noted of a file when the user or a check saw it. What is missing was never noted, and is not compared. */
export interface FileFacts {
  readonly path: string;
  readonly size?: number;
  readonly mtime?: Moment;
  readonly ctime?: Moment;
}
