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

/** Changes to the stamp of a tab and to its panel. The pages that get it are kept beside it, as an area of their own. */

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
  /** A new area, in the place of the old one with all its settings. */
  readonly addArea?: boolean;
}

/** Hundredths are kept. */
const rounded = (dimensions?: Partial<AreaDimensions>): Partial<AreaDimensions> | undefined =>
  dimensions &&
  Object.fromEntries(Object.entries(dimensions).map(([name, value]) => [name, roundToFixed(value, 2)]));

/** Size, place and emptiness come from the given area alone; everything else keeps its value unless it is given. */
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

/** What a new drawing of the stamp gives. The area may have been changed since it was begun. */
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

/** Earlier versions could store a stamp without its size, and nobody would see that on a page. */
const withSize = (area: PdfMarkedArea): PdfMarkedArea =>
  area.dimensionsDocument?.width && area.dimensionsDocument.height
    ? area
    : { ...area, dimensionsDocument: defaultStampArea.dimensionsDocument };

/** A tab begins with the stamp of its profile, or the default one, and nothing of an earlier tab. */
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
