export interface Size {
  readonly width: number;
  readonly height: number;
}

/** An area of a page, in points (1/72 inch). */
export interface AreaDimensions extends Size {
  /** Distance from the left edge of the displayed page. */
  readonly horizontalPadding: number;
  /** Distance from the lower edge. */
  readonly verticalPadding: number;
}

/**
 * Page edges to which the stamp is anchored, or the centre. On pages that are not A4, the stamp keeps its distances from them.
 */
export interface PlacementOnPage {
  readonly horizontal: 'left' | 'center' | 'right';
  readonly vertical: 'top' | 'center' | 'bottom';
}

/** An area for the printed stamp on a PDF page. */
export interface PdfMarkedArea {
  readonly title?: string;
  /**
   * "certification" is the area of the stamp. "arbitrary" is no visible area, but stores which pages to stamp. "signatory" is not
   * used.
   */
  readonly type?: 'certification' | 'arbitrary' | 'signatory';
  readonly isNewArea?: boolean;
  readonly isEmpty?: boolean;
  readonly isVisible?: boolean;
  readonly dimensionsDocument?: Partial<AreaDimensions>;
  /** `dimensionsDocument` in screen pixels (1/96 inch), but with `verticalPadding` measured from the upper edge. */
  readonly dimensionsDisplay?: Partial<AreaDimensions>;
  readonly placementOnPage?: PlacementOnPage;
  /** Page on which the area was placed, counted from 1. */
  readonly pageNumber?: number;
  /** Size at which the stamp is drawn, in points, before `scaleImage` is applied. */
  readonly stampSize?: Size;
  /** Scale at which the rendered stamp fits into the area. */
  readonly scaleImage?: number;
  /** Image of the rendered stamp in Base64, with two pixels per point. */
  readonly pdfToImg?: string | null;
  /** `pdfToImg` as a data URL. */
  readonly stampImage?: string;
}

/** Properties that are set when the stamp is drawn. */
export type StampPicture = Required<
  Pick<PdfMarkedArea, 'stampSize' | 'scaleImage' | 'stampImage'> & { readonly pdfToImg: string }
>;

/** Layout of a printed stamp. */
export interface StampMockupSettings {
  /**
   * "fitArea" scales the stamp to its area, "fitMockup" resizes the area to the stamp. "actualSize" draws the stamp in the size
   * of its area, without scaling the text.
   */
  readonly position?: 'fitArea' | 'fitMockup' | 'actualSize';
  /** Fills the background with white. Otherwise it is transparent. */
  readonly addBackground?: boolean;
  readonly addBorders?: boolean;
  /** Path of an image file; empty for no logo. */
  readonly logotype?: string;
  /** Hides the logo, but keeps its path. */
  readonly isHiddenLogo?: boolean;
}

/** Values that a line of the stamp can show: details of the certificate, or the signing time. */
export type StampDataKey =
  | 'signTime'
  | 'validityTimeSpan'
  | 'jobPosition'
  | 'location'
  | 'serial'
  | 'subjectFriendlyName'
  | 'organizationName'
  | 'issuerFriendlyName';

/** One line of a printed stamp. */
export interface StampRequisite {
  readonly title: string;
  /** Value to show. If undefined, the line can only show `editedValue`. */
  readonly dataKey?: StampDataKey;
  /** Prints the line. */
  readonly isEnabled?: boolean;
  /** Allows the user to enter another text. */
  readonly isEditable?: boolean;
  /** Belongs to the lines of the national standard, see `centralDisplayType`. */
  readonly isZode?: boolean;
  readonly editedValueCharLimit?: number;
  /** Prints `editedValue` instead of the value from the certificate. */
  readonly isUsedEditedValue?: boolean;
  readonly editedValue?: string;
}

export interface StampRequisitesSettings {
  /** Side columns of the stamp, which make it wider. "default" means none. */
  readonly position?: 'default' | 'left' | 'right' | 'leftAndRight';
  /** "byZode" shows only the standard lines in the settings panel. All enabled lines are printed in both cases. */
  readonly centralDisplayType?: 'byZode' | 'arbitrary';
  /** Lines of the stamp, from top to bottom. */
  readonly central?: readonly StampRequisite[];
}

export type PagesSelection = 'all' | 'some' | 'last';

/** Settings of the printed stamp: its position, layout, lines and pages. */
export interface StampAreaSettings {
  readonly pdfMarkedArea?: PdfMarkedArea;
  readonly mockupSettings?: StampMockupSettings;
  readonly requisitesSettings?: StampRequisitesSettings;
  readonly pagesSelection?: PagesSelection;
  /** Pages to stamp if `pagesSelection` is "some", counted from 1. */
  readonly pageNumbers?: readonly number[];
}

/** Expanded sections of the stamp settings panel. */
export interface StampPanelSections {
  readonly showPdfMarkedAreaSettings?: boolean;
  readonly showPdfRequisitesSettings?: boolean;
}

/** State of the stamp settings panel in one tab. */
export interface PdfViewerParameters {
  readonly openSettings?: StampPanelSections;
  readonly pdfSettingsAreaType?: PdfMarkedArea['type'];
  readonly showSettingsPanel?: boolean;
}
