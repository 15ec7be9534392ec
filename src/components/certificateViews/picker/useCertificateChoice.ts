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

/**
 * Splits `typeOperation`, which says who has opened the certificate picker: "mailAccount.3" is the account editor with the key 3.
 * Without a key, as in "sign", the key of the tab is used.
 */
const OPERATION = /^([^./]+)(?:[./](.*))?$/s;

function findOwner({ list }: Areas, typeOperation: string, route: string): [CertificateOwner, ChoicePlace] {
  const [, name = '', key = tabKey(route)] = OPERATION.exec(typeOperation) ?? [];
  const owners = list.find(
    ({ certificateOwners }) => certificateOwners && Object.hasOwn(certificateOwners, name),
  )?.certificateOwners;
  if (!owners) throw new Error(`No area takes certificates for "${typeOperation}"`);
  return [owners[name]!, { route, key }];
}

/**
 * Returns the state of the certificate picker, and functions that tick and untick. Each tick is passed at once to `owner`, the
 * screen that has opened the picker.
 */
export function useCertificateChoice() {
  const dispatch = useAppDispatch();
  const { getState } = useStore<RootState>();
  const areas = useAreas();
  const route = useTabRoute();
  const choice = useAppSelector(({ certificate }) => certificate.settingsCertificatesPanel);
  const [owner, place] = findOwner(areas, choice.typeOperation, route);
  const { contacts } = owner;
  const tell = (reaction: Reaction): void => void (reaction && dispatch(reaction));

  // If `owner` stores the ticked certificates itself (`chosen`), they are read from there, because a copy in the picker would
  // miss changes made elsewhere.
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

  /** Whether the user can tick the contact. If `owner` stores only certificates, the contact must have one for encryption. */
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
      // `reason` says why the certificate is invalid. It is not stored in settings and letters, where it would become outdated.
      const { reason: _, ...taken } = certificate;
      keep({ addCert: [taken], multy: !takesOne });
      tell(owner.add(taken, place));
    },
    /** Ticks all given contacts, or unticks them if all are ticked already. Contacts that cannot be ticked do not count. */
    toggleContacts(toggled: readonly LocalContact[]): void {
      const ticked = toggled.filter(isContactTicked);
      const others = toggled.filter((contact) => !isContactTicked(contact));
      const isWhole = ticked.length > 0 && !others.some(canBeTicked);
      tell(isWhole ? contacts?.remove(ticked, place) : contacts?.add(others.map(withUsable), place));
    },
  };
}
