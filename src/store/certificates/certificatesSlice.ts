/*
 * Keeps the certificate list, the key containers, the results of checks and what is ticked or
 * current on the screens. `saveUserCerts` fills the list, and the checks then deliver their
 * results in batches to `setUserCertsStatuses`, which matches them by thumbprint and not by row
 * id. Ticks and current rows are kept apart from the items, by section for certificates and by
 * route for containers, so they have to be tidied when the list, the tab or the search changes.
 * The cases at the end do this for actions that are declared outside the slice.
 */
import { createSlice } from '@reduxjs/toolkit';
import { newestFirst } from '../../shared/certificates/newestFirst';
import type { KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { withoutDraftProxy } from '../withoutDraftProxy';
import { certificateRemoved } from '../certificateRemoved';
import { deleteTabData } from '../deleteTabData';
import { reducerOf } from '../reducerOf';
import { applySearch } from '../searchActions';
import { setterOf } from '../setterOf';
import { type ChoiceChange, changeChoice } from './certificateChoice';
import {
  type CertificateSection,
  type CertificatesState,
  initialCertificatesState,
} from './certificatesState';

/**
 * Also the key under which the container selections of the settings tab are kept, so it must equal
 * the route that `applySearch` carries.
 */
const ROUTE = '/settings';

const set = setterOf<CertificatesState>();

/**
 * The thumbprint is required because results are matched by it. The optional fields may be
 * undefined, which differs from false for `isNotForEncryption`.
 */
export type CheckedStatus = Required<Pick<PkiItem, 'hash' | 'status'>> &
  Pick<PkiItem, 'reason' | 'isUnproven' | 'isNotForEncryption'>;

/**
 * The arrays are readonly, so a change puts a new array under the key.
 */
type Ticks = Record<string, readonly string[]>;

/**
 * A single id is added once, while an array replaces the whole selection. With ['a'] ticked, 'b'
 * gives ['a', 'b'], 'a' changes nothing, and ['c'] leaves only ['c'].
 */
function tick(ticks: Ticks, key: string, id: string | readonly string[]): void {
  const before = ticks[key] ?? [];
  if (typeof id !== 'string') ticks[key] = id;
  else if (!before.includes(id)) ticks[key] = [...before, id];
}

function untick(ticks: Ticks, key: string, id: string): void {
  // 'all' is a reserved word here. Row ids of certificates cannot collide with it, because they
  // contain an underscore.
  ticks[key] = id === 'all' ? [] : (ticks[key] ?? []).filter((ticked) => ticked !== id);
}

/**
 * Shared by `removeUserCert` and the `certificateRemoved` case. An unknown id removes nothing.
 */
function removeItem(state: CertificatesState, id: string): void {
  state.userCertsList = withoutDraftProxy(state.userCertsList).filter((item) => item.id !== id);
}

export const certificatesSlice = createSlice({
  name: 'certificatesSlice',
  reducerPath: 'certificate',
  initialState: initialCertificatesState,
  reducers: {
    /** Replaces the list. Certificates keep their last status, so that it does not disappear while they are checked again. */
    saveUserCerts: reducerOf((state: CertificatesState, items: readonly PkiItem[]) => {
      // Has to be built before the list is replaced below. The key is the thumbprint, so a
      // certificate keeps its status even if it turns up in another store.
      const known = new Map(
        withoutDraftProxy(state.userCertsList).map(({ hash, status, reason, isUnproven }) => [
          hash,
          { status, reason, isUnproven },
        ]),
      );
      // The order of the spreads matters: fields that the new item has itself win over the
      // remembered ones. The id joins category and thumbprint, as in "MY_AB12", so the same
      // certificate in two stores gives two distinct rows.
      const listed = newestFirst(items).map((item) => ({
        ...known.get(item.hash),
        ...item,
        id: `${item.category}_${item.hash}`,
      }));
      state.userCertsList = listed;
      // Ticks of rows that are gone are dropped in all sections, or later commands would get ids
      // without an item.
      const ids = new Set<string>(listed.map(({ id }) => id));
      for (const [section, ticked] of Object.entries(state.checkedCertsIds)) {
        state.checkedCertsIds[section] = ticked.filter((id) => ids.has(id));
      }
    }),
    setUserCertsStatuses: reducerOf((state: CertificatesState, checked: readonly CheckedStatus[]) => {
      const found = new Map(
        checked.map(({ hash, status, reason, isUnproven }) => [hash, { status, reason, isUnproven }]),
      );
      // Items are read from this array but written to `state` at the same index, so the list must
      // not be reordered or shortened in the loop.
      const items = withoutDraftProxy(state.userCertsList);
      items.forEach((item, index) => {
        const verdict = found.get(item.hash ?? '');
        // Unchanged records stay the same objects, so that their rows are not rendered again.
        if (!verdict || (verdict.status === item.status && verdict.reason === item.reason)) return;
        state.userCertsList[index] = { ...item, ...verdict };
      });
      const listed = new Set(items.map(({ hash }) => hash));
      // Encryption results are kept for listed and unlisted certificates alike.
      // `verdictsElsewhere` takes only unlisted ones, since a listed item carries its own status,
      // and an unproven result removes the earlier entry.
      for (const { hash, status, reason, isUnproven, isNotForEncryption } of checked) {
        if (isNotForEncryption) state.notForEncryption[hash] = true;
        // `isNotForEncryption` is undefined if it was not checked, as when a chain is shown. Then the earlier result stays.
        else if (isNotForEncryption === false) delete state.notForEncryption[hash];
        if (isUnproven || listed.has(hash)) delete state.verdictsElsewhere[hash];
        else state.verdictsElsewhere[hash] = { status, reason };
      }
    }),
    forgetNotForEncryption(state) {
      state.notForEncryption = {};
    },
    removeUserCert: reducerOf(removeItem),
    changeMenuChoosed: set('menuChoosed'),
    addToListOfCheckedCertificates: reducerOf(
      (
        state: CertificatesState,
        { menuChoosed, id }: { menuChoosed: CertificateSection; id: string | readonly string[] },
      ) => tick(state.checkedCertsIds, menuChoosed, id),
    ),
    removeFromListOfCheckedCertificates: reducerOf(
      (state: CertificatesState, { menuChoosed, id }: { menuChoosed: CertificateSection; id: string }) =>
        untick(state.checkedCertsIds, menuChoosed, id),
    ),
    changeSelectedCertId: reducerOf(
      (state: CertificatesState, payload: { menuChoosed: CertificateSection; selectedCertId: string }) => {
        state.selectedCertId[payload.menuChoosed] = payload.selectedCertId;
      },
    ),
    changeIsCertLoading: set('isCertLoading'),
    setCertificatesLoading: set('isCertificatesLoading'),
    setStoresChangedAt: set('storesChangedAt'),
    setImportQuestion: set('importQuestion'),
    setCertToShow: set('certToShow'),
    addClickedCert: reducerOf(
      (state: CertificatesState, { fullRoute, info }: { fullRoute: string; info: string }) => {
        state.clickedCert[fullRoute] = info;
      },
    ),
    deleteClickedCert: reducerOf((state: CertificatesState, fullRoute: string) => {
      delete state.clickedCert[fullRoute];
    }),
    changeSettingsCertificatesPanel: reducerOf((state: CertificatesState, change: ChoiceChange) => {
      state.settingsCertificatesPanel = changeChoice(state.settingsCertificatesPanel, change);
    }),

    saveContainers: set('containers'),
    setContainersLoading: set('isContainersLoading'),
    deleteContainer: reducerOf((state: CertificatesState, id: string) => {
      state.containers = id === 'all' ? [] : state.containers.filter((container) => container.id !== id);
    }),
    addCertPropsToContainer: reducerOf(
      (state: CertificatesState, { name, certProps }: { name: string; certProps: PkiItem }) => {
        // Matches by name, whereas `deleteContainer` matches by id. Each container with this name
        // gets the certificate.
        state.containers = state.containers.map((container): KeyContainer =>
          container.name === name ? { ...container, certificate: certProps } : container,
        );
      },
    ),
    changeShowPropertyContainerstsPage: reducerOf((state: CertificatesState, key: string) => {
      // A missing key counts as false, so the first call for a route gives true.
      state.showPropertyContainerstsPage[key] = !state.showPropertyContainerstsPage[key];
    }),
    addToListOfSelectedContainers: reducerOf(
      (state: CertificatesState, { index, id }: { index: string; id: string | readonly string[] }) =>
        tick(state.idsOfSelectedContainers, index, id),
    ),
    removeFromListOfSelectedContainers: reducerOf(
      (state: CertificatesState, { index, id }: { index: string; id: string }) =>
        untick(state.idsOfSelectedContainers, index, id),
    ),
    changeSelectedContainerId: reducerOf(
      (state: CertificatesState, { index, id }: { index: string; id: string }) => {
        state.selectedContainerId[index] = id;
      },
    ),
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        if (route !== 'settings' && route !== 'containers') return;
        // Must build the same keys that the screens use: "/settings" without an index, but
        // "/containers/:2" for index 2.
        const fullRoute = route === 'settings' ? ROUTE : `/${route}/:${index}`;
        delete state.idsOfSelectedContainers[fullRoute];
        delete state.selectedContainerId[fullRoute];
        delete state.showPropertyContainerstsPage[fullRoute];
        // The fields below are keyed by section and not by tab, so closing a containers tab must
        // leave them alone.
        if (route !== 'settings') return;
        state.checkedCertsIds = {};
        state.selectedCertId = {};
        state.menuChoosed = 'MyAll';
      })
      .addCase(certificateRemoved, (state, { payload: { id = '' } }) => {
        removeItem(state, id);
        // Clears every tick of the open section, not just that of the removed row. Ticks in other
        // sections stay until `saveUserCerts` filters them.
        delete state.checkedCertsIds[state.menuChoosed];
      })
      .addCase(applySearch, (state, { payload: { route } }) => {
        // Searches on other tabs must not touch the selection here. On the settings tab, only the
        // open section loses its ticks and current row.
        if (route !== ROUTE) return;
        delete state.checkedCertsIds[state.menuChoosed];
        delete state.selectedCertId[state.menuChoosed];
        delete state.idsOfSelectedContainers[route];
      }),
});

export const certificatesActions = certificatesSlice.actions;
