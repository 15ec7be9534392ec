import { useStore } from 'react-redux';
import { certificateFinder } from '../../../shared/certificates/certificateLists';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { selectCertificatesOf } from '../../../store/documents/run/recipients';
import { type Reaction, type RootState, useAppDispatch, useAppSelector } from '../../../store/state';
import { tabKey } from '../../../store/user/routes';
import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import type { CertificateOwner, ChoicePlace } from '../../shell/area';
import { type Areas, useAreas } from '../../shell/joinAreas';
import { useTabRoute } from '../../shell/tabPlace';

const { changeSettingsCertificatesPanel: change } = certificatesActions;

/** "mailAccount.3" means the account editor with the key 3. "sign" has no key, so that of the tab is used. */
const OPERATION = /^([^./]+)(?:[./](.*))?$/s;

function findOwner({ list }: Areas, typeOperation: string, route: string): [CertificateOwner, ChoicePlace] {
  const [, name = '', key = tabKey(route)] = OPERATION.exec(typeOperation) ?? [];
  const owners = list.find(
    ({ certificateOwners }) => certificateOwners && Object.hasOwn(certificateOwners, name),
  )?.certificateOwners;
  if (!owners) throw new Error(`No area takes certificates for "${typeOperation}"`);
  return [owners[name]!, { route, key }];
}

/** Returns what the panel was opened for, and functions that pass each tick to its owner at once. */
export function useCertificateChoice() {
  const dispatch = useAppDispatch();
  const { getState } = useStore<RootState>();
  const areas = useAreas();
  const route = useTabRoute();
  const choice = useAppSelector(({ certificate }) => certificate.settingsCertificatesPanel);
  const [owner, place] = findOwner(areas, choice.typeOperation, route);
  const { contacts } = owner;
  const tell = (reaction: Reaction): void => void (reaction && dispatch(reaction));

  // The panel keeps a list of its own only if the owner has no `chosen`. A copy of `chosen` would miss changes made elsewhere.
  const held = useAppSelector((state) => owner.chosen?.(state, place));
  const people = useAppSelector((state) => contacts?.chosen?.(state, place));
  const chosen = owner.chosen ? (held ?? []) : choice.selectedCerts;
  const keep = (changes: Parameters<typeof change>[0]): void => {
    if (!owner.chosen) dispatch(change(changes));
  };

  const isTicked = certificateFinder(chosen);
  const idsOfPeople = new Set(people?.map(({ id }) => id));
  const withUsable = (contact: LocalContact): LocalContact => ({
    ...contact,
    certificates: contact.certificates?.filter(certificateFinder(selectCertificatesOf(getState(), contact))),
  });
  const isContactTicked = (contact: LocalContact): boolean => {
    if (contacts?.chosen) return idsOfPeople.has(contact.id);
    const certificates = selectCertificatesOf(getState(), contact);
    return certificates.length > 0 && certificates.every(isTicked);
  };

  /** If the owner stores only certificates, a contact without one for encryption cannot be ticked. */
  const canBeTicked = (contact: LocalContact): boolean =>
    contacts?.chosen !== undefined || selectCertificatesOf(getState(), contact).length > 0;

  return {
    choice,
    owner,
    isTicked,
    isContactTicked,
    toggle(certificate: PkiItem): void {
      if (isTicked(certificate)) {
        keep({ removeCert: certificate });
        tell(owner.remove(certificate, place));
        return;
      }
      const { isSingle } = owner;
      const takesOne = typeof isSingle === 'function' ? isSingle(getState(), place) : isSingle;
      // The reason is not stored with settings and letters, because it may be out of date later.
      const { reason: _, ...taken } = certificate;
      keep({ addCert: [taken], multy: !takesOne });
      tell(owner.add(taken, place));
    },
    /**
     * Ticks or unticks a contact or all contacts of a group. A group is unticked only if all its contacts that can be ticked are.
     */
    toggleContacts(toggled: readonly LocalContact[]): void {
      const ticked = toggled.filter(isContactTicked);
      const others = toggled.filter((contact) => !isContactTicked(contact));
      const isWhole = ticked.length > 0 && !others.some(canBeTicked);
      tell(isWhole ? contacts?.remove(ticked, place) : contacts?.add(others.map(withUsable), place));
    },
  };
}
