interface Size {
  readonly width: number;
  readonly height: number;
}

/** A marked area of a PDF page, in points: 72 an inch. */
export interface PdfMarkedArea {
  readonly dimensionsDocument?: Partial<Size> & {
    /** From the page's left edge, as the reader sees it. */
    readonly horizontalPadding?: number;
    /** From its lower edge. */
    readonly verticalPadding?: number;
  };
  /** Size of the rendered stamp. */
  readonly stampSize?: Size;
  /** The factor by which the rendered stamp fits into the area. */
  readonly scaleImage?: number;
  /** The rendered stamp, two pixels a point: a picture as Base64 text. */
  readonly pdfToImg?: string | null;
}

/** Where and how the stamp of a signature is put on the pages of a PDF file. */
export interface StampAreaSettings {
  readonly pdfMarkedArea?: PdfMarkedArea;
  /** With "fitMockup" the area takes the size of the stamp. */
  readonly mockupSettings?: { readonly position?: string };
  readonly pagesSelection?: 'all' | 'some' | 'last';
  /** For "some"; counted from 1. */
  readonly pageNumbers?: readonly number[];
}
