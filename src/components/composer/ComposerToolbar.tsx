/*
 * Builds three drop-down menus from the draft in the store and places the text formatting tools
 * beside them. Nothing about the letter is kept here: each entry dispatches a change, and the
 * ticks follow from the updated draft. Local state only remembers which menu is open and at which
 * button. A single `ActionMenu` serves all three menus and gets the list of the open one.
 */
import { ChevronDown, MailCheck, Paperclip, ShieldCheck } from 'lucide-react';
import { styled } from '@mui/material/styles';
import Button from '@mui/material/Button';
import { useState } from 'react';
import { PROVIDER_MISSING } from '../../constants/providerMissing';
import { timestampOf } from '../../shared/text/timestampOf';
import { findChosen } from '../../store/documents/addFiles';
import { documentsActions } from '../../store/documents/documentsSlice';
import { attachFiles } from '../../store/mail/drafts/attachFiles';
import { attachInsertedPicture } from '../../store/mail/drafts/insertedPictures';
import { signatureEditor } from '../../store/mail/drafts/letterEditors';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import { notifyFailure } from '../../store/user/notifyFailure';
import { ActionMenu, type MenuAction } from '../common/actions/ActionMenu';
import { rovingTabIndex } from '../common/keyboard/rovingTabIndex';
import { RichTextToolbar } from '../richText/RichText';
import { useTabRoute } from '../shell/tabPlace';

/**
 * The automatic margin of the menus takes up the free space of the row, which pushes the
 * formatting tools to its end. In a narrow window they wrap.
 */
const Bar = styled('div')(({ theme: { look } }) => ({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  flexShrink: 0,
  gap: 4,
  padding: '8px 16px 8px 48px',
  backgroundColor: look.surface.shell,
  '& > .menus': { display: 'flex', gap: 4, marginRight: 'auto' },
  '& .on': { backgroundColor: look.surface.paper },
}));

/** Toolbar for attachments, delivery and read receipts, protection and text formatting. */
export function ComposerToolbar({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const draft = useAppSelector(({ messages }) => messages.messageDrafts[index]);
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // Keeps the title of the open menu, not its entries, because the entries are built anew in each
  // render. An open menu thus shows the current ticks.
  const [opened, setOpened] = useState<{ readonly text: string; readonly anchor: HTMLElement }>();
  // Must stay below the hooks. The code after it relies on the draft being there.
  if (!draft) return null;
  const { message, sign, encrypt } = draft;

  // Returns a click handler for a change of signing or encryption. The change is dispatched even
  // if the provider is missing; the user is then notified in addition, and the tick stays as
  // chosen.
  const protect = (change: Parameters<typeof dispatch>[0]) => () => {
    dispatch(change);
    if (isProviderMissing)
      dispatch(
        notifyFailure(route, [
          {
            title: PROVIDER_MISSING,
            timestamp: timestampOf(),
          },
        ]),
      );
  };
  // The titles must differ, because they serve as React keys and identify the open menu. `isOn` of
  // a menu highlights its button as soon as one of its entries is on.
  const menus: readonly {
    readonly text: string;
    readonly Icon: typeof Paperclip;
    readonly isOn?: boolean;
    readonly list: readonly MenuAction[];
  }[] = [
    {
      text: 'Прикрепить файл',
      Icon: Paperclip,
      list: [
        {
          text: 'Файлы с компьютера',
          // `findChosen` is passed without being called, so `attachFiles` decides when to run it.
          // `MessageComposer` uses the same thunk for dropped files, with another source.
          action: () => void dispatch(attachFiles(index, route, findChosen)),
        },
        {
          text: 'Из раздела Архив',
          // Only changes the settings of the documents panel. Nothing is attached by this click
          // itself.
          action: () =>
            dispatch(documentsActions.changeSettingsDocumentsPanel({ showPanel: true, type: 'newMessage' })),
        },
      ],
    },
    {
      text: 'Уведомления',
      Icon: MailCheck,
      isOn: message.enableDeliveryReport || message.enableReadReport,
      list: [
        {
          text: 'Уведомить о доставке',
          isOn: message.enableDeliveryReport,
          // Sends the opposite of the value seen in this render. If the draft has `false`, the
          // click stores `true`, and the next render shows the tick.
          action: () =>
            dispatch(
              messagesActions.changeDeliveryReportStatus({ index, value: !message.enableDeliveryReport }),
            ),
        },
        {
          text: 'Уведомить о прочтении',
          isOn: message.enableReadReport,
          action: () =>
            dispatch(messagesActions.changeReadReportStatus({ index, value: !message.enableReadReport })),
        },
      ],
    },
    {
      text: 'Безопасность',
      Icon: ShieldCheck,
      isOn: sign || encrypt,
      list: [
        {
          text: 'Подписать',
          isOn: sign,
          action: protect(messagesActions.changeSendSigned({ index, value: !sign })),
        },
        {
          text: 'Зашифровать',
          isOn: encrypt,
          action: protect(messagesActions.changeSendEncrypted({ index, value: !encrypt })),
        },
      ],
    },
  ];
  // Undefined while no menu is open. `ActionMenu` then gets an empty list and a null anchor.
  const shown = menus.find(({ text }) => text === opened?.text);
  return (
    <Bar ref={rovingTabIndex} role="toolbar" aria-label="Письмо">
      <div className="menus">
        {menus.map(({ text, Icon, isOn }) => (
          <Button
            key={text}
            variant="text"
            className={isOn ? 'on' : undefined}
            startIcon={<Icon size={18} />}
            endIcon={<ChevronDown size={16} />}
            aria-haspopup="menu"
            onClick={({ currentTarget }) => setOpened({ text, anchor: currentTarget })}
            sx={{ color: 'text.secondary', '&.on': { color: 'text.primary', fontWeight: 500 } }}
          >
            {text}
          </Button>
        ))}
      </div>
      <RichTextToolbar
        editorKey={index}
        besideKey={signatureEditor(index)}
        kind="letter"
        // Not the id of the stored draft, because each save replaces the draft.
        pictureOwner={{ isNewMessage: true, messageId: index }}
        onPicture={(cid) => dispatch(attachInsertedPicture(index, cid))}
      />
      <ActionMenu
        list={shown?.list ?? []}
        anchor={opened?.anchor ?? null}
        close={() => setOpened(undefined)}
      />
    </Bar>
  );
}
