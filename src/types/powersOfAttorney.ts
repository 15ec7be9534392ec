import type { FileInfo } from './fileInfo';
import type { FileFilter } from './fileRequests';

export interface MCHDFileRequest {
  /** The file to read; without it the user chooses one. */
  readonly pathToMCHD?: string;
  readonly filterParams?: FileFilter;
  /** Opens the dialog in the data folder. */
  readonly openBaseDir?: boolean;
}

/** A machine-readable power of attorney. */
export interface MCHDFileProps {
  readonly fileInfo: FileInfo;
  /**
   * The XML document as JSON: attributes under "$", text under "_", child elements as arrays under their names. An element that
   * contains only text is a string.
   */
  readonly xmlObject: string;
  /** The XML schema that the document satisfies, as JSON in the form of `xmlObject`. Undefined if no known schema fits. */
  readonly xsdObject?: string;
}
