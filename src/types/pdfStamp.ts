export interface Size {
  readonly width: number;
  readonly height: number;
}

/** An area of a page, in points: 72 an inch. */
export interface AreaDimensions extends Size {
  /** From the page's left edge, as the reader sees it. */
  readonly horizontalPadding: number;
  /** From its lower edge. */
  readonly verticalPadding: number;
}

/** The edges that the user counts the distances from; the stored ones count from the left and lower edge all the same. */
export interface PlacementOnPage {
  readonly horizontal: 'left' | 'center' | 'right';
  readonly vertical: 'top' | 'center' | 'bottom';
}

/** A marked area of a PDF page. */
export interface PdfMarkedArea {
  readonly title?: string;
  /** "certification" is the stamp of the own signature, "arbitrary" stands for the pages that get it. */
  readonly type?: 'certification' | 'arbitrary' | 'signatory';
  readonly isNewArea?: boolean;
  readonly isEmpty?: boolean;
  readonly isVisible?: boolean;
  readonly dimensionsDocument?: Partial<AreaDimensions>;
  /** The same in pixels of the screen: 96 an inch, and from the upper edge. */
  readonly dimensionsDisplay?: Partial<AreaDimensions>;
  readonly placementOnPage?: PlacementOnPage;
  /** The page that it was placed on; counted from 1. */
  readonly pageNumber?: number;
  /** Size of the rendered stamp. */
  readonly stampSize?: Size;
  /** The factor by which the rendered stamp fits into the area. */
  readonly scaleImage?: number;
  /** The rendered stamp, two pixels a point: a picture as Base64 text. */
  readonly pdfToImg?: string | null;
  /** The same as a data URL. */
  readonly stampImage?: string;
}

/** What drawing a stamp adds to its area. */
export type StampPicture = Required<
  Pick<PdfMarkedArea, 'stampSize' | 'scaleImage' | 'stampImage'> & { readonly pdfToImg: string }
>;

/** The look of a stamp. */
export interface StampMockupSettings {
  /** "fitMockup" gives the area the size of the stamp, "actualSize" the stamp the size of the area. */
  readonly position?: 'fitArea' | 'fitMockup' | 'actualSize';
  /** White; otherwise the page shows through. */
  readonly addBackground?: boolean;
  readonly addBorders?: boolean;
  /** Path of a picture; empty for none. */
  readonly logotype?: string;
  /** The logo stays chosen, but is not drawn. */
  readonly isHiddenLogo?: boolean;
}

/** What a line of a stamp can tell of the certificate, or of the moment of signing. */
export type StampDataKey =
  | 'signTime'
  | 'validityTimeSpan'
  | 'jobPosition'
  | 'location'
  | 'serial'
  | 'subjectFriendlyName'
  | 'organizationName'
  | 'issuerFriendlyName';

/** One line of a stamp: what it is called, and where its value comes from. */
export interface StampRequisite {
  readonly title: string;
  /** A detail of the certificate; without it the line has only the user's own text. */
  readonly dataKey?: StampDataKey;
  /** Only such lines are printed. */
  readonly isEnabled?: boolean;
  /** The user may give a text of his own. */
  readonly isEditable?: boolean;
  /** Belongs to the standard set. */
  readonly isZode?: boolean;
  readonly editedValueCharLimit?: number;
  /** The user's own text stands in place of the certificate's. */
  readonly isUsedEditedValue?: boolean;
  readonly editedValue?: string;
}

export interface StampRequisitesSettings {
  /** Columns at the sides make the stamp wider. */
  readonly position?: 'default' | 'left' | 'right' | 'leftAndRight';
  /** Whether the panel offers only the standard lines. Printed are all that are enabled. */
  readonly centralDisplayType?: 'byZode' | 'arbitrary';
  /** In the order of printing. */
  readonly central?: readonly StampRequisite[];
}

export type PagesSelection = 'all' | 'some' | 'last';

/** Where and how the stamp of a signature is put on the pages of a PDF file. */
export interface StampAreaSettings {
  readonly pdfMarkedArea?: PdfMarkedArea;
  readonly mockupSettings?: StampMockupSettings;
  readonly requisitesSettings?: StampRequisitesSettings;
  readonly pagesSelection?: PagesSelection;
  /** For "some"; counted from 1. */
  readonly pageNumbers?: readonly number[];
}

/** What stands open in the stamp's panel of a tab. */
export interface StampPanelSections {
  readonly showPdfMarkedAreaSettings?: boolean;
  readonly showPdfRequisitesSettings?: boolean;
}

/** The state of the stamp's panel in one tab. */
export interface PdfViewerParameters {
  readonly openSettings?: StampPanelSections;
  /** The area that the panel edits. */
  readonly pdfSettingsAreaType?: PdfMarkedArea['type'];
  readonly showSettingsPanel?: boolean;
}
