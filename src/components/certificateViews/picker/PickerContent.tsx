/*
 * Puts a search field above either the certificates or the contacts. The search text is kept in
 * the store; contacts get it as a prop, while `PickerList` gets only the ticks and `toggle`. Both
 * lists report ticks to `useCertificateChoice`, so one choice can span the two tabs.
 */
import Box from '@mui/material/Box';
import { useId, useState } from 'react';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { useAppDispatch } from '../../../store/state';
import { Stacked } from '../../common/layout';
import { PageTabs } from '../../common/panels/PageTabs';
import { SearchField } from '../../common/fields/SearchField';
import { TabPanel } from '../../common/panels/TabPanel';
import { useAreas } from '../../shell/joinAreas';
import { PickerList } from './PickerList';
import { useCertificateChoice } from './useCertificateChoice';

/** Content of the panel: a search field, certificates and, if they can be chosen too, contacts. */
export function PickerContent() {
  const dispatch = useAppDispatch();
  const { choice, owner, toggle, isTicked, toggleContacts, isContactTicked } = useCertificateChoice();
  const { searchString } = choice;
  // Shared by the tabs and the panel to link them; without tabs the panel gets no `row`.
  const row = useId();
  const [isOnContacts, setIsOnContacts] = useState(false);
  // The contact list comes from the first area that offers one, so this panel does not import it.
  const ContactChoice = useAreas().list.find((area) => area.ContactChoice)?.ContactChoice;
  // Tabs need both an owner that accepts contacts and an area that can list them. The condition is
  // checked again below, because `isOnContacts` may still be `true` when the owner changes.
  const hasContacts = owner.contacts !== undefined && ContactChoice !== undefined;
  return (
    <>
      <Box sx={{ flexShrink: 0, px: 3, pb: 2 }}>
        <SearchField
          autoFocus
          value={searchString}
          placeholder={owner.searchHint}
          onChange={(text) =>
            dispatch(certificatesActions.changeSettingsCertificatesPanel({ searchString: text }))
          }
        />
      </Box>
      {hasContacts && (
        <PageTabs
          {...{ row }}
          label="Сертификаты и контакты"
          titles={['Сертификаты', 'Контакты']}
          value={isOnContacts ? 1 : 0}
          onChange={(page) => setIsOnContacts(page === 1)}
        />
      )}
      <TabPanel as={Stacked} row={hasContacts ? row : undefined} index={isOnContacts ? 1 : 0}>
        {hasContacts && isOnContacts ? (
          <ContactChoice searchString={searchString} isChosen={isContactTicked} toggle={toggleContacts} />
        ) : (
          <PickerList isForRecipients={owner.contacts !== undefined} {...{ isTicked, toggle }} />
        )}
      </TabPanel>
    </>
  );
}
