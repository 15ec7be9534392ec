/*
 * Shows and edits the recipients of a tab's encrypted files, both certificates and contacts. The
 * choice lives in the tab's settings in the store; the component itself keeps only whether the row
 * is unfolded. A certificate from the search passes through the question about invalid ones before
 * it is stored, while a contact is stored directly. Contacts are checked again whenever they or
 * the certificate stores change, and a problem among the folded recipients colours the chip that
 * stands for them.
 */
import Chip from '@mui/material/Chip';
import ClickAwayListener from '@mui/material/ClickAwayListener';
import { ChevronDown } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { withStatusOrImportHint } from '../../../store/certificates/withCurrentStatus';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { selectRecipients } from '../../../store/certificates/lists';
import { selectRecipientCandidates } from '../../../store/contacts/contactLists';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { canReceive, checkRecipients, selectRecipientProblem } from '../../../store/documents/run/recipients';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { selectFixedSettings } from '../../../store/webApi/commandTabs';
import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { useTabRoute } from '../../shell/tabPlace';
import { CertificateChip } from './CertificateChip';
import { CertificateSearch } from './CertificateSearch';
import { ChosenContactChip } from './ChosenContactChip';
import { FormRow } from './FormRow';
import { useInvalidCertificateQuestion } from './useInvalidCertificateQuestion';

const MOST_CHIPS = 3;
/**
 * One shared array, because `contacts` is a dependency of the effect below. A new empty array on
 * each render would start the check every time.
 */
const NOBODY: readonly LocalContact[] = [];

/**
 * Adds one certificate to the recipients already chosen: with three stored, choosing another makes
 * four.
 */
const choose =
  (route: string, cert: PkiItem): AppThunk =>
  (dispatch) => {
    const { setSelectedSignAndEncyptDocuments, changeEncryptCertificates } = documentsActions;
    dispatch(setSelectedSignAndEncyptDocuments({ fullRoute: route, encryptionCertificate: true }));
    dispatch(changeEncryptCertificates({ index: route, certs: [cert] }));
  };

/** Form row for the recipients of the encrypted files. If there are more than `MOST_CHIPS`, the others are folded. */
export function ChooseEncryptCertificates() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const offered = useAppSelector(selectRecipients);
  const everybody = useAppSelector(selectRecipientCandidates);
  // Filtered outside the selector, since a selector that returns a new array on each call would
  // cause needless rerenders. The memo keeps the array until the candidates change.
  const people = useMemo(() => everybody.filter(canReceive), [everybody]);
  const settings = useAppSelector(({ documents }) => documents.processProps[route]);
  // An empty list from the web service fixes nothing, so the user can still choose recipients.
  const isFixed = useAppSelector((state) =>
    Boolean(selectFixedSettings(state, route).encryptCertificates?.length),
  );
  const [isOpen, setIsOpen] = useState(false);
  // Unfolds the recipients, or else the search field would disappear after the fourth one, while the user is still typing names.
  const { choose: ask, question } = useInvalidCertificateQuestion((certificate) => {
    setIsOpen(true);
    dispatch(choose(route, certificate));
  });

  const { encryptCertificates = [], contacts = NOBODY } = settings ?? {};
  // Not used inside the effect. It is a dependency so that a change in the certificate stores
  // repeats the check for the same contacts.
  const storesChangedAt = useAppSelector(({ certificate }) => certificate.storesChangedAt);
  // The cleanup runs before the next check and on unmounting. It flips the flag that
  // `checkRecipients` can ask, so that a check for earlier contacts can tell that it is outdated.
  useEffect(() => {
    let isWanted = true;
    void dispatch(checkRecipients(contacts, () => isWanted));
    return () => {
      isWanted = false;
    };
  }, [dispatch, contacts, storesChangedAt]);
  // Looks at the folded recipients alone, counting certificates before contacts as the chips do.
  // With two certificates and three contacts, one contact is visible and the slice from 1 covers
  // the other two. With five certificates the difference is -2, and without `Math.max` the slice
  // would take just the last two contacts.
  const isBadOneHidden = useAppSelector(
    (state) =>
      encryptCertificates
        .slice(MOST_CHIPS)
        .some((certificate) => withStatusOrImportHint(state, certificate).status === false) ||
      contacts
        .slice(Math.max(MOST_CHIPS - encryptCertificates.length, 0))
        .some((contact) => selectRecipientProblem(state, contact)),
  );
  // Certificates must stay ahead of contacts, because the folding and the search for hidden
  // problems both rely on this order.
  const chips = [
    ...encryptCertificates.map((certificate) => (
      <CertificateChip
        key={certificate.hash ?? certificate.id}
        certificate={certificate}
        isRecipient
        remove={
          isFixed
            ? undefined
            : () =>
                dispatch(
                  documentsActions.changeEncryptCertificates({ index: route, removeCert: certificate }),
                )
        }
      />
    )),
    ...contacts.map((contact) => (
      <ChosenContactChip
        key={contact.id}
        contact={contact}
        remove={() =>
          dispatch(documentsActions.changeEncryptCertificates({ index: route, removeContacts: [contact] }))
        }
      />
    )),
  ];
  // Three chips are still shown in full; four become three and "Еще 1".
  const isCompact = !isOpen && chips.length > MOST_CHIPS;
  const showAll = (): void => {
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификаты и контакты',
        typeCertificates: ['MY', 'AddressBook'],
        typeOperation: 'processEncrypt',
      }),
    );
  };
  // `ClickAwayListener` needs a single child that can hold a ref, hence the plain `div`.
  return (
    <ClickAwayListener onClickAway={() => setIsOpen(false)}>
      <div>
        <FormRow label="Зашифровать">
          {isCompact ? chips.slice(0, MOST_CHIPS) : chips}
          {isCompact ? (
            <Chip
              variant={isBadOneHidden ? 'outlined' : 'filled'}
              color={isBadOneHidden ? 'error' : 'default'}
              label={`Еще ${chips.length - MOST_CHIPS}`}
              deleteIcon={<ChevronDown size={16} />}
              onDelete={() => setIsOpen(true)}
              onClick={() => setIsOpen(true)}
            />
          ) : (
            !isFixed && (
              <CertificateSearch
                certificates={offered}
                choose={ask}
                contacts={people}
                chooseContact={(contact) => {
                  // Contacts bypass the question hook, whose callback unfolds the row for
                  // certificates, so the row has to be unfolded here too.
                  setIsOpen(true);
                  dispatch(documentsActions.changeEncryptCertificates({ index: route, contacts: [contact] }));
                }}
                showAll={showAll}
              />
            )
          )}
          {question}
        </FormRow>
      </div>
    </ClickAwayListener>
  );
}
