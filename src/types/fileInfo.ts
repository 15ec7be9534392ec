/** A `Date`, or its ISO string after the record was sent to another process. */
export type Moment = Date | string;

export interface FileInfo {
  readonly path: string;
  readonly size: number;
  readonly name: string;
  readonly dirname: string;
  /** The last extension with its dot, or an empty string. */
  readonly extname: string;
  readonly mtime: Moment;
  readonly atime: Moment;
  readonly ctime: Moment;
  readonly birthtime: Moment;
  /**
   * The file is temporary or a stored attachment, and is deleted with its tab or letter. Results must not be saved beside it.
   */
  readonly fromTmpDir?: boolean;
}

/** State of a file when the user or a check last saw it, to detect later changes. Missing properties are not compared. */
export interface FileFacts {
  readonly path: string;
  readonly size?: number;
  readonly mtime?: Moment;
  readonly ctime?: Moment;
}
