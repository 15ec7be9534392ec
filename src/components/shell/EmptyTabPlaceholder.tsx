import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import type { UnknownAction } from '@reduxjs/toolkit';
import {
  Archive,
  FileLock,
  FileText,
  IdCard,
  Inbox,
  type LucideIcon,
  Mail,
  MousePointerClick,
  ScrollText,
  Users,
} from 'lucide-react';
import { type AppThunk, type Reaction, useAppDispatch, useAppSelector } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import { EmptyList } from '../common/EmptyList';
import { useAreas } from './joinAreas';
import { useTabRoute } from './tabPlace';

interface QuickAction {
  readonly label: string;
  /** There is no button while the build has no such screen. */
  readonly route: string;
  readonly run: AppThunk;
}

/** Opens one more editor of a kind: each has a tab with a number of its own. */
const openEditor = (
  label: string,
  word: string,
  counter: 'newContactIndex' | 'addMailAccountIndex',
  countOn: () => UnknownAction,
): QuickAction => ({
  label,
  route: `${word}0`,
  run: (dispatch, getState) => {
    const route = `${word}${getState().user[counter]}`;
    dispatch(userActions.createNewTab({ route, label, parentRoute: selectCurrentRoute(getState()) }));
    dispatch(countOn());
  },
});
const newContact = openEditor(
  'Новый контакт',
  '/newContact/',
  'newContactIndex',
  userActions.setNewContactIndex,
);
const addMail = openEditor(
  'Добавить почту',
  '/addMailAccount/:',
  'addMailAccountIndex',
  userActions.setAddMailAccountIndex,
);

interface Content {
  readonly icon: LucideIcon;
  readonly text: string;
  readonly action?: QuickAction;
  /** There is nothing to show without the crypto provider. */
  readonly needsProvider?: boolean;
}

/** What an empty list or panel says, by its place. */
const CONTENTS = {
  contacts: { icon: Users, text: 'Здесь пока нет контактов', action: newContact },
  contactInfo: { icon: MousePointerClick, text: 'Выберите контакт, чтобы увидеть его данные' },
  contactCertificates: { icon: IdCard, text: 'У контакта нет сертификатов', needsProvider: true },
  certificates: { icon: IdCard, text: 'Здесь пока нет сертификатов', needsProvider: true },
  myCertificates: { icon: IdCard, text: 'У вас пока нет личных сертификатов', needsProvider: true },
  requests: { icon: ScrollText, text: 'Здесь пока нет запросов на сертификат', needsProvider: true },
  certificateInfo: { icon: MousePointerClick, text: 'Выберите сертификат, чтобы увидеть его данные' },
  CRL: { icon: ScrollText, text: 'Здесь пока нет списков отзыва', needsProvider: true },
  documents: { icon: FileText, text: 'Здесь пока нет документов' },
  documentsArchive: { icon: Archive, text: 'В Архиве пока нет документов' },
  documentInfo: { icon: MousePointerClick, text: 'Выберите документ, чтобы увидеть его данные' },
  signInfo: { icon: FileText, text: 'У документа нет подписи' },
  processFileTab: { icon: FileText, text: 'Добавьте файлы, которые нужно подписать или зашифровать' },
  reverseProcessTab: { icon: FileLock, text: 'Добавьте файлы, которые нужно проверить или расшифровать' },
  messages: { icon: Inbox, text: 'Здесь пока нет писем' },
  mailAccount: { icon: Mail, text: 'Добавьте почту, чтобы получать и отправлять письма', action: addMail },
  messagesInfo: { icon: MousePointerClick, text: 'Выберите письмо, чтобы прочитать его' },
  journal: { icon: ScrollText, text: 'В журнале пока нет событий' },
  journalInfo: { icon: MousePointerClick, text: 'Выберите событие, чтобы узнать подробности' },
} as const satisfies Record<string, Content>;

interface EmptyTabPlaceholderProps {
  readonly tab: keyof typeof CONTENTS;
  readonly width?: string | number;
  readonly height?: string | number;
  /** More than a search narrows the list. */
  readonly isFiltered?: boolean;
  /** Stands in the panel beside a list: a search in the list is none in here. */
  readonly rightPanel?: boolean;
  /** What the button does where the caller knows more, such as the group of a new contact. */
  readonly quickAction?: NonNullable<Reaction>;
}

/** Fills an empty list or panel: what is missing, and what can be done about it. */
export const EmptyTabPlaceholder = ({
  tab,
  width = '100%',
  height = '100%',
  isFiltered = false,
  rightPanel = tab.endsWith('Info'),
  quickAction,
}: EmptyTabPlaceholderProps) => {
  const dispatch = useAppDispatch();
  const { findScreen } = useAreas();
  const route = useTabRoute();
  const isSearching = useAppSelector(({ user }) => Boolean(user.searchString[route]));
  const { systemInfo, providerInfo } = useAppSelector(({ user }) => user.aboutInfo);
  // Before the main process has told anything, nothing is missing.
  const isProviderMissing = systemInfo.platform !== '' && !providerInfo.isCspAvailable;
  const { icon, text, action, needsProvider }: Content = CONTENTS[tab];
  return (
    <Box sx={{ width, height }}>
      {needsProvider && isProviderMissing ? (
        <EmptyList icon={IdCard} text="Папка криптопровайдера недоступна">
          Проверьте права на папку данных и перезапустите приложение.
        </EmptyList>
      ) : (isFiltered || isSearching) && !rightPanel ? (
        <EmptyList icon={Inbox} text="По вашему запросу ничего не найдено" />
      ) : (
        <EmptyList icon={icon} text={text}>
          {action && findScreen(action.route) && (
            <Button variant="outlined" onClick={() => dispatch(quickAction ?? action.run)}>
              {action.label}
            </Button>
          )}
        </EmptyList>
      )}
    </Box>
  );
};
