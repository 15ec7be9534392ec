/*
 * Renders the top of a letter being written: one line for each visible recipient field, then the
 * subject, then a panel for picking recipients. The draft in the store, found by `index`, holds
 * the recipients and the subject, while local state only remembers which optional lines were
 * opened and which field the panel serves. Which lines are visible is worked out on each render
 * from both sources. Edits go out as dispatched actions and come back through the selector.
 */
import InputBase from '@mui/material/InputBase';
import { Fragment, useState } from 'react';
import type { RecipientField as Field } from '../../store/mail/drafts/draftReducers';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { LinkButton } from '../common/actions/LinkButton';
import { AddRecipientsPanel } from './AddRecipientsPanel';
import { ComposerLine } from './ComposerLine';
import { RecipientField } from './RecipientField';
import { useRecentContacts } from './useRecentContacts';

/**
 * The no-break space keeps the two words of the `Bcc` label together in front of its line. The
 * link that opens the line swaps it for an ordinary space.
 */
export const LABELS = { To: 'Кому', Cc: 'Копия', Bcc: 'Скрытая\u00a0копия' } as const;
/**
 * Limits what can be typed into the subject input. A longer subject that is already in the draft
 * is not cut here.
 */
const LONGEST_SUBJECT = 300;
/**
 * The order here is also the order of the links at the end of the subject line.
 */
const HIDDEN_AT_FIRST = ['Cc', 'Bcc'] as const;

/** Recipients and subject of a letter being written. */
export function RecipientsHeader({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const message = useAppSelector(({ messages }) => messages.messageDrafts[index]?.message);
  const recent = useRecentContacts(message?.profileId);
  // The initialiser runs only on the first render, so a line that had recipients then stays open
  // after the last of them is removed, and gets its button for hiding. If the draft is not in the
  // store yet, the list starts empty and `withPeople` below shows the filled lines later.
  const [opened, setOpened] = useState<readonly Field[]>(() =>
    HIDDEN_AT_FIRST.filter((type) => message?.[type].some(Boolean)),
  );
  // Undefined means that the panel is closed. It stays mounted and then gets `To` as its type.
  const [panelFor, setPanelFor] = useState<Field>();
  // Must stay below all hooks, because React needs the same hooks on each render, with or without
  // a draft.
  if (!message) return null;
  // Typing saves the subject untrimmed, since trimming at each key would swallow the space between
  // two words. The blur handler trims it, and dispatches only if that changes something.
  const changeSubject = (subject: string) => dispatch(messagesActions.saveMessageSubject({ index, subject }));
  // Lines with recipients are always visible.
  const withPeople = HIDDEN_AT_FIRST.filter((type) => message[type].some(Boolean));
  // The set drops duplicates and keeps the order of insertion. With `opened` = [Cc] and people in
  // Cc and Bcc, the lines are To, Cc, Bcc. With `opened` = [Bcc] and people only in Cc, they are
  // To, Bcc, Cc.
  const shown = new Set<Field>(['To', ...opened, ...withPeople]);
  const hidden = HIDDEN_AT_FIRST.filter((type) => !shown.has(type));
  return (
    <>
      {[...shown].map((type) => (
        <RecipientField
          key={type}
          index={index}
          type={type}
          label={LABELS[type]}
          // The user can type at once in a line that they have just opened.
          autoFocus={!message[type]?.some(Boolean)}
          recent={recent}
          showAll={() => setPanelFor(type)}
        >
          {type !== 'To' && !message[type].some(Boolean) && (
            <LinkButton onClick={() => setOpened(opened.filter((one) => one !== type))}>Скрыть</LinkButton>
          )}
        </RecipientField>
      ))}
      <ComposerLine
        label="Тема"
        end={hidden.map((type, place) => (
          <Fragment key={type}>
            {place > 0 && '/'}
            <LinkButton onClick={() => setOpened([...opened, type])}>
              {LABELS[type].replace('\u00a0', ' ')}
            </LinkButton>
          </Fragment>
        ))}
      >
        <InputBase
          fullWidth
          placeholder="Новое письмо"
          value={message.Subject ?? ''}
          slotProps={{ input: { 'aria-label': 'Тема', maxLength: LONGEST_SUBJECT } }}
          sx={{
            '&&': { fontWeight: 500 },
            '& ::placeholder': { color: 'text.secondary', opacity: 1, fontWeight: 400 },
          }}
          onChange={({ target }) => changeSubject(target.value)}
          onBlur={({ target }) => target.value !== target.value.trim() && changeSubject(target.value.trim())}
        />
      </ComposerLine>
      <AddRecipientsPanel
        index={index}
        type={panelFor ?? 'To'}
        isOpen={panelFor !== undefined}
        close={() => setPanelFor(undefined)}
      />
    </>
  );
}
