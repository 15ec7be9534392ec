/*
 * Draws one group of duplicate contacts as a collapsible box and computes its height without
 * rendering it. The header expands the list, a click on a row makes that contact the main one, and
 * the links below skip or merge the group. All these choices go to the store, which passes the
 * group back in as a prop; only the expanded state belongs to the parent. The height formula and
 * the styles describe the same layout, so a change to one has to be repeated in the other.
 */
import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { Check, ChevronDown, ChevronRight } from 'lucide-react';
import { useId } from 'react';
import { tallyContacts } from '../../../shared/text/format';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import type { Duplicates } from '../../../store/contacts/contactsState';
import { openContact } from '../../../store/contacts/contactTabs';
import { mergeDuplicates } from '../../../store/contacts/duplicates';
import { useAppDispatch } from '../../../store/state';
import { EllipsisText } from '../../common/text/EllipsisText';
import { InfoHint } from '../../common/fields/InfoHint';
import { LinkButton } from '../../common/actions/LinkButton';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { theme } from '../../theme/theme';

const { formRow, tableRow } = theme.look.size;
/**
 * Height of the link row in pixels, used by both the styles and `heightOfBox`.
 */
const LINKS = 20;
/**
 * Space below each box in pixels. It is part of the computed height, so the list needs no gap of
 * its own.
 */
const GAP = 16;

/** Returns the height of a box in pixels, so that a long list can place boxes without rendering them. */
export const heightOfBox = ({ contacts, mergedId }: Duplicates, isOpen: boolean): number => {
  // Must match the rows that `DuplicatesBox` draws: none when collapsed, only the main contact
  // after a merge, otherwise all contacts.
  const lines = isOpen ? (mergedId ? 1 : contacts.length) : 0;
  // Adds the top and bottom border (2), the header, the rows with a 1px line above each, the
  // margin above the links (8), the links and the gap. A collapsed box takes `formRow` + 46; with
  // three unmerged contacts open it takes `formRow` + 46 + 3 * (`tableRow` + 1).
  return 2 + formRow + lines * (tableRow + 1) + 8 + LINKS + GAP;
};

/**
 * The heights of the header, rows and links are fixed here because `heightOfBox` counts on them;
 * content that wrapped or grew would no longer fit the computed place.
 */
const Box = styled('section')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  maxWidth: 720,
  margin: `0 0 ${GAP}px ${look.size.textStart - look.size.panelPadding}px`,
  '& > .box': { border: `1px solid ${look.line.strong}`, borderRadius: look.radius.small },
  '& .head, & li > button': {
    ...typography.body2,
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-start',
    gap: 12,
    width: '100%',
    padding: '0 16px',
    textAlign: 'left',
    '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
    '&:hover': { backgroundColor: look.row.hover },
  },
  '& .head': { height: look.size.formRow, borderRadius: look.radius.small, fontWeight: 500 },
  '& ul': { margin: 0, padding: 0, listStyle: 'none' },
  '& li': { display: 'flex', alignItems: 'center', borderTop: `1px solid ${look.line.soft}` },
  '& li > button': { flex: 1, minWidth: 0, height: look.size.tableRow },
  '& .main': {
    display: 'flex',
    alignItems: 'center',
    gap: 6,
    marginRight: 16,
    color: palette.text.secondary,
  },
  '& .links': { display: 'flex', justifyContent: 'flex-end', gap: 24, height: LINKS, marginTop: 8 },
}));

const HINT = 'Выберите один из контактов главным. К нему будет добавлена информация из остальных контактов.';

interface DuplicatesBoxProps {
  readonly group: Duplicates;
  readonly isOpen: boolean;
  readonly toggle: () => void;
}

/** Contacts with the same e-mail address. After merging, the box links to the merged contact. */
export function DuplicatesBox({ group, isOpen, toggle }: DuplicatesBoxProps) {
  const dispatch = useAppDispatch();
  const id = useId();
  // The address identifies the group in every action that changes, skips or merges it. `mergedId`
  // is set once the group is merged; it switches the header text and the links and disables the
  // rows.
  const { email, contacts, mainId, mergedId } = group;
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  // After a merge only the row of the main contact remains, while the header still counts all the
  // contacts that were joined.
  const shown = mergedId ? contacts.filter((contact) => contact.id === mainId) : contacts;
  return (
    <Box aria-labelledby={id}>
      <div className="box">
        <ButtonBase id={id} className="head" aria-expanded={isOpen} onClick={toggle}>
          <Chevron size={18} aria-hidden />
          <EllipsisText>
            {mergedId
              ? `${tallyContacts(contacts.length, ['Объединён', 'Объединено'])} с почтой `
              : `${tallyContacts(contacts.length, ['Найден', 'Найдено'])} `}
            <u>{email}</u>:
          </EllipsisText>
        </ButtonBase>
        {isOpen && (
          <ul>
            {shown.map((contact) => {
              // Empty name parts are dropped before joining, so no double spaces appear; a contact
              // without any name part is shown by the address of the group.
              const { name, middleName, surname } = contact;
              // Exactly the row whose id equals `mainId` is marked as pressed. The 'Главный' label
              // with its hint disappears after the merge, when there is nothing left to choose.
              const isMain = contact.id === mainId;
              return (
                <li key={contact.id}>
                  <ButtonBase
                    aria-pressed={isMain}
                    disabled={mergedId !== undefined}
                    onClick={() =>
                      dispatch(contactsActions.changeDuplicatesGroup({ email, mainId: contact.id }))
                    }
                  >
                    <ListAvatar contact={contact} />
                    <EllipsisText>
                      {showDirectionMarks([name, middleName, surname].filter(Boolean).join(' ')) || email}
                    </EllipsisText>
                  </ButtonBase>
                  {isMain && !mergedId && (
                    <span className="main">
                      <Check size={16} strokeWidth={2} aria-hidden />
                      Главный
                      <InfoHint text={HINT} about />
                    </span>
                  )}
                </li>
              );
            })}
          </ul>
        )}
      </div>
      <div className="links">
        {mergedId ? (
          <LinkButton onClick={() => dispatch(openContact(mergedId))}>Перейти к контакту</LinkButton>
        ) : (
          <>
            <LinkButton
              onClick={() => dispatch(contactsActions.changeDuplicatesGroup({ email, isSkipped: true }))}
            >
              Пропустить
            </LinkButton>
            <LinkButton onClick={() => void dispatch(mergeDuplicates([email]))}>Объединить</LinkButton>
          </>
        )}
      </div>
    </Box>
  );
}
