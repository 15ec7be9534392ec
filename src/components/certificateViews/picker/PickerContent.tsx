import Box from '@mui/material/Box';
import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { useState } from 'react';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { useAppDispatch } from '../../../store/state';
import { SearchField } from '../../common/SearchField';
import { useAreas } from '../../shell/joinAreas';
import { PickerList } from './PickerList';
import { useChoice } from './useChoice';

/** Search, certificates and, where they can be chosen, contacts. */
export function PickerContent() {
  const dispatch = useAppDispatch();
  const { choice, owner, toggle, isTicked, toggleContact, isContactTicked } = useChoice();
  const { searchString } = choice;
  const [isOnContacts, setIsOnContacts] = useState(false);
  const ContactChoice = useAreas().list.find((area) => area.ContactChoice)?.ContactChoice;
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
        <Tabs
          value={isOnContacts ? 1 : 0}
          onChange={(_, value: number) => setIsOnContacts(value === 1)}
          aria-label="Сертификаты и контакты"
          sx={{ flexShrink: 0, px: 3 }}
        >
          <Tab label="Сертификаты" />
          <Tab label="Контакты" />
        </Tabs>
      )}
      {hasContacts && isOnContacts ? (
        <ContactChoice searchString={searchString} isChosen={isContactTicked} toggle={toggleContact} />
      ) : (
        <PickerList isTicked={isTicked} toggle={toggle} />
      )}
    </>
  );
}
