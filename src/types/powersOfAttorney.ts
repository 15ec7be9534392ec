import type { FileInfo } from './fileInfo';
import type { FileFilter } from './fileRequests';

export interface MCHDFileRequest {
  /** The file to read; without it the user chooses one. */
  readonly pathToMCHD?: string;
  readonly filterParams?: FileFilter;
  /** The dialog begins in the data folder. */
  readonly openBaseDir?: boolean;
}

/** A machine-readable power of attorney. */
export interface MCHDFileProps {
  readonly fileInfo: FileInfo;
  /**
   * JSON text of the document: the root element under its name; in each element text under "_", attributes under "$",
   * children as lists under their names. An element of nothing but text is that text.
   */
  readonly xmlObject: string;
  /** The same of the schema that the document satisfies; absent when its kind is not known. */
  readonly xsdObject?: string;
}
