/** A `Date`, or its ISO string after the record was sent to another process. */
export type DateOrIso = Date | string;

export interface FileInfo {
  readonly path: string;
  readonly size: number;
  readonly name: string;
  readonly dirname: string;
  /** The last extension with its dot, or an empty string. */
  readonly extname: string;
  readonly mtime: DateOrIso;
  readonly atime: DateOrIso;
  readonly ctime: DateOrIso;
  readonly birthtime: DateOrIso;
  /**
   * The file is temporary or a stored attachment, and is deleted with its tab or letter. Results must not be saved beside it.
   */
  readonly fromTmpDir?: boolean;
}

/** State of a file when the user or a check last saw it, to detect later changes. Missing properties are not compared. */
export interface FileFacts {
  readonly path: string;
  readonly size?: number;
  readonly mtime?: DateOrIso;
  readonly ctime?: DateOrIso;
}
