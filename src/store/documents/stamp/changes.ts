import { roundToFixed } from '../../../shared/text/format';
import type {
  AreaDimensions,
  PdfMarkedArea,
  PdfViewerParameters,
  StampAreaSettings,
  StampPanelSections,
  StampRequisite,
} from '../../../types/pdfStamp';
import type { DocumentsState } from '../documentsState';
import { defaultMockup, defaultRequisites, defaultStampArea } from './defaultStamp';

/** Reducers for the printed stamp of a tab and its settings panel. The pages to stamp are stored as an "arbitrary" area. */

interface ViewerChange {
  readonly fullRoute: string;
  readonly params: PdfViewerParameters;
}

export function setPdfViewerParameters(state: DocumentsState, { fullRoute, params }: ViewerChange): void {
  state.pdfViewerParameters[fullRoute] = params;
}

export function changePdfViewerParameters(state: DocumentsState, { fullRoute, params }: ViewerChange): void {
  state.pdfViewerParameters[fullRoute] = { ...state.pdfViewerParameters[fullRoute], ...params };
}

export function changeOpenSettingsPanel(
  state: DocumentsState,
  { fullRoute, params }: { fullRoute: string; params: StampPanelSections },
): void {
  const viewer = state.pdfViewerParameters[fullRoute];
  if (!viewer?.openSettings) return;
  state.pdfViewerParameters[fullRoute] = { ...viewer, openSettings: { ...viewer.openSettings, ...params } };
}

export interface MarkedAreaChange extends Omit<StampAreaSettings, 'pdfMarkedArea'> {
  readonly fullRoute: string;
  readonly area: PdfMarkedArea;
  /** Adds a new area. A tab has only one area of each type, so the old one is deleted with all its settings. */
  readonly addArea?: boolean;
}

const rounded = (dimensions?: Partial<AreaDimensions>): Partial<AreaDimensions> | undefined =>
  dimensions &&
  Object.fromEntries(Object.entries(dimensions).map(([name, value]) => [name, roundToFixed(value, 2)]));

/** Dimensions and `isEmpty` are always taken from `area`, even if undefined. Other fields keep their values unless given. */
export function setPdfMarkedArea(
  state: DocumentsState,
  { fullRoute, area, addArea, ...given }: MarkedAreaChange,
): void {
  const areas = area.type === 'arbitrary' ? state.pdfArbitraryArea : state.pdfCertificationArea;
  const old: StampAreaSettings = (!addArea && areas[fullRoute]) || {};
  const pdfMarkedArea = {
    ...old.pdfMarkedArea,
    ...area,
    dimensionsDocument: rounded(area.dimensionsDocument),
    isEmpty: area.isEmpty,
  };
  if (area.type === 'arbitrary') {
    areas[fullRoute] = {
      pdfMarkedArea,
      pagesSelection: given.pagesSelection || old.pagesSelection || (addArea ? 'all' : 'some'),
      pageNumbers:
        given.pageNumbers ?? old.pageNumbers ?? (addArea && area.pageNumber ? [area.pageNumber] : []),
    };
  } else {
    const { mockupSettings, requisitesSettings } = addArea ? {} : given;
    areas[fullRoute] = {
      pdfMarkedArea,
      mockupSettings: mockupSettings ?? { ...defaultMockup, ...old.mockupSettings },
      requisitesSettings: requisitesSettings ?? { ...defaultRequisites, ...old.requisitesSettings },
    };
  }
}

type PictureChange = Pick<PdfMarkedArea, 'pdfToImg' | 'scaleImage' | 'stampImage' | 'stampSize'> & {
  readonly fullRoute: string;
  readonly areaType: 'certification';
};

/** Stores a new picture of the stamp. Other fields stay, because the user may have changed the area while it was drawn. */
export function changePdfToImg(
  state: DocumentsState,
  { fullRoute, areaType, ...picture }: PictureChange,
): void {
  const stamp = areaType === 'certification' ? state.pdfCertificationArea[fullRoute] : undefined;
  if (!stamp?.pdfMarkedArea) return;
  const given = Object.fromEntries(Object.entries(picture).filter(([, value]) => value !== undefined));
  state.pdfCertificationArea[fullRoute] = { ...stamp, pdfMarkedArea: { ...stamp.pdfMarkedArea, ...given } };
}

type RequisiteChange = Pick<StampRequisite, 'isEnabled' | 'isUsedEditedValue' | 'editedValue'> & {
  readonly fullRoute: string;
  /** The line's place, counted from 0. */
  readonly index: number;
};

export function setPdfCertRequisiteByIndex(
  state: DocumentsState,
  { fullRoute, index, ...changes }: RequisiteChange,
): void {
  const stamp = state.pdfCertificationArea[fullRoute];
  const central = stamp?.requisitesSettings?.central;
  if (!stamp || !central?.[index]) return;
  const given = Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined));
  state.pdfCertificationArea[fullRoute] = {
    ...stamp,
    requisitesSettings: {
      ...stamp.requisitesSettings,
      central: central.with(index, { ...central[index], ...given }),
    },
  };
}

/** Earlier versions could store a stamp without its size, which would be invisible on the page. */
const withSize = (area: PdfMarkedArea): PdfMarkedArea =>
  area.dimensionsDocument?.width && area.dimensionsDocument.height
    ? area
    : { ...area, dimensionsDocument: defaultStampArea.dimensionsDocument };

/** Gives a new tab the stamp of its profile, or the default one. */
export function initPdfStampAreas(
  state: DocumentsState,
  { fullRoute, imageArea = {} }: { fullRoute: string; imageArea?: StampAreaSettings },
): void {
  delete state.pdfCertificationArea[fullRoute];
  const {
    pdfMarkedArea,
    mockupSettings,
    requisitesSettings,
    pagesSelection = 'all',
    pageNumbers = [1],
  } = imageArea;
  setPdfViewerParameters(state, { fullRoute, params: { openSettings: {}, showSettingsPanel: false } });
  setPdfMarkedArea(state, {
    fullRoute,
    area: withSize(pdfMarkedArea ?? defaultStampArea),
    mockupSettings,
    requisitesSettings,
  });
  const pages = { title: '', type: 'arbitrary', isNewArea: true, isEmpty: true } as const;
  setPdfMarkedArea(state, { fullRoute, area: pages, addArea: true, pagesSelection, pageNumbers });
}
