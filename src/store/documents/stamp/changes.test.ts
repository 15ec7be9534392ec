/*
 * Runs the stamp reducers through a real store and reads the results mostly with `imageAreaOf`,
 * which joins the stamp of a tab with its pages. Before each test, a new store gets one tab with
 * the default stamp. The second route stays without any state until a test initialises it, which
 * shows that changes to one tab leave the other alone. The tests cover what a change keeps, what
 * it replaces and when it is ignored.
 */
import { beforeEach, expect, it } from 'vitest';
import { type AppStore, createAppStore } from '../../createAppStore';
import { documentsActions, documentsSlice } from '../documentsSlice';
import { imageAreaOf } from './imageAreaOf';

const R = '/processFileTab/:0';
const OTHER = '/processFileTab/:1';
const { changeOpenSettingsPanel, changePdfToImg, initPdfStampAreas } = documentsActions;
const { setPdfCertRequisiteByIndex, setPdfMarkedArea } = documentsActions;

let store: AppStore;
beforeEach(() => {
  store = createAppStore([documentsSlice]);
  store.dispatch(initPdfStampAreas({ fullRoute: R }));
});
/**
 * The assertion holds only for an initialised tab; for others, `imageAreaOf` returns undefined.
 */
const stampOf = (fullRoute = R) => imageAreaOf(store.getState().documents, fullRoute)!;

// The dimensions are rounded to hundredths of a point when stored: 62 mm become 175.75.
it('gives a new tab the default stamp on all pages, or that of its profile', () => {
  expect(stampOf()).toMatchObject({
    pdfMarkedArea: {
      title: 'Визуализация подписи',
      dimensionsDocument: { horizontalPadding: 175.75, verticalPadding: 141.73, width: 239.1, height: 78.46 },
    },
    mockupSettings: { position: 'fitArea', addBackground: true, addBorders: true },
    requisitesSettings: { position: 'default', centralDisplayType: 'byZode' },
    pagesSelection: 'all',
    pageNumbers: [1],
  });
  // Settings that are given replace the old ones as a whole. The stored look therefore has
  // `addBorders` alone, without the other defaults filled in.
  const ofProfile = {
    ...stampOf(),
    mockupSettings: { addBorders: false },
    pagesSelection: 'some',
    pageNumbers: [2, 3],
  } as const;
  store.dispatch(initPdfStampAreas({ fullRoute: OTHER, imageArea: ofProfile }));
  expect(stampOf(OTHER)).toEqual(ofProfile);
  // Takes the size away, so that the stamp must get the default dimensions instead of none.
  const { dimensionsDocument, ...unsized } = stampOf().pdfMarkedArea!;
  store.dispatch(initPdfStampAreas({ fullRoute: OTHER, imageArea: { pdfMarkedArea: unsized } }));
  expect(stampOf(OTHER).pdfMarkedArea).toMatchObject({ dimensionsDocument });
  // The tab opens again, after the stamp was removed from its profile.
  store.dispatch(initPdfStampAreas({ fullRoute: OTHER }));
  // Passes only because the old stamp is deleted first. Otherwise its look and lines would be
  // merged over the defaults.
  expect(stampOf(OTHER)).toEqual(stampOf());
});

it('keeps look and lines through a change of the area, and forgets them with a new one', () => {
  const { pdfMarkedArea = {} } = stampOf();
  const mockupSettings = { addBorders: false };
  store.dispatch(setPdfMarkedArea({ fullRoute: R, area: pdfMarkedArea, mockupSettings }));
  // With only a type given, the title and look come from the old area, but the dimensions are
  // cleared, since they are taken from the new area even if absent.
  store.dispatch(setPdfMarkedArea({ fullRoute: R, area: { type: 'certification' } }));
  expect(stampOf()).toMatchObject({
    pdfMarkedArea: { title: 'Визуализация подписи', dimensionsDocument: undefined },
    mockupSettings: { position: 'fitArea', addBorders: false },
  });
  // `addArea` ignores both the old settings and those given along with it, so the borders are back
  // to their default.
  store.dispatch(setPdfMarkedArea({ fullRoute: R, area: pdfMarkedArea, mockupSettings, addArea: true }));
  expect(stampOf().mockupSettings?.addBorders).toBe(true);
});

it('takes an empty list of pages as given, and knows the page of an area', () => {
  const pages = { type: 'arbitrary', title: '' } as const;
  // An empty list is not replaced by the old page numbers, and "all" remains from the
  // initialisation.
  store.dispatch(setPdfMarkedArea({ fullRoute: R, area: pages, pageNumbers: [] }));
  expect(stampOf()).toMatchObject({ pagesSelection: 'all', pageNumbers: [] });
  // A new area starts without the old list, so its own page number becomes the only entry.
  store.dispatch(setPdfMarkedArea({ fullRoute: R, area: { ...pages, pageNumber: 4 }, addArea: true }));
  expect(stampOf().pageNumbers).toEqual([4]);
});

it('changes one line of one stamp, and lays a new picture over the area as it is by then', () => {
  store.dispatch(initPdfStampAreas({ fullRoute: OTHER }));
  // Index 3 is the first line that is off by default. There are nine lines, so index 9 lies past
  // the end and changes nothing.
  store.dispatch(setPdfCertRequisiteByIndex({ fullRoute: R, index: 3, isEnabled: true }));
  store.dispatch(setPdfCertRequisiteByIndex({ fullRoute: R, index: 9, isEnabled: true }));
  const enabled = (route: string) =>
    stampOf(route).requisitesSettings?.central?.map((line) => line.isEnabled);
  expect(enabled(R)).toEqual([true, true, true, true, false, false, false, false, false]);
  // Both tabs start from the same default list, so a change must replace the list rather than
  // write into it.
  expect(enabled(OTHER)?.[3]).toBe(false);

  store.dispatch(
    changePdfToImg({ fullRoute: R, areaType: 'certification', pdfToImg: 'AAAA', scaleImage: 1 }),
  );
  // No picture is given here, so the earlier one must stay while the scale changes.
  store.dispatch(changePdfToImg({ fullRoute: R, areaType: 'certification', scaleImage: 0.5 }));
  // Read from the state directly, because `imageAreaOf` leaves pictures out.
  const { pdfMarkedArea } = store.getState().documents.pdfCertificationArea[R]!;
  expect(pdfMarkedArea).toMatchObject({ pdfToImg: 'AAAA', scaleImage: 0.5, isVisible: true });
  expect(stampOf().pdfMarkedArea?.pdfToImg).toBe('');
});

it('opens sections of the panel only in a tab that has one', () => {
  const params = { showPdfMarkedAreaSettings: true };
  store.dispatch(changeOpenSettingsPanel({ fullRoute: R, params }));
  // This tab was never initialised, so the change must not create an entry for it.
  store.dispatch(changeOpenSettingsPanel({ fullRoute: OTHER, params }));
  expect(store.getState().documents.pdfViewerParameters).toEqual({
    [R]: { openSettings: params, showSettingsPanel: false },
  });
});
