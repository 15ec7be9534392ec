/*
 * Renders one expandable panel for each shown letter and keeps the expansion state locally, as a
 * common default plus a set of exceptions. Props arrive oldest first; the component reverses them
 * for display, and also for the forward and print actions, which take the whole conversation even
 * while some letters are left out. Expanding by hand, expanding everything and revealing the
 * omitted letters go through one helper that marks letters read if the account's setting asks for
 * it. LetterHead and LetterBody get the resulting state as isFolded.
 */
import { styled } from '@mui/material/styles';
import { Forward, Printer, UnfoldVertical } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { forwardMessages } from '../../../store/mail/letters/answerLetter';
import { markRead } from '../../../store/mail/letters/markRead';
import { shownAtFirst } from '../../../store/mail/letters/readLetters';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { PanelBody } from '../../common/layout';
import { LinkButton } from '../../common/actions/LinkButton';
import { PanelHead } from '../../common/panels/PanelHead';
import { printLetters } from '../../letter/printLetters';
import { useTabRoute } from '../../shell/tabPlace';
import { LetterBody } from './LetterBody';
import { LetterHead } from './LetterHead';
import { MessageActions } from './MessageActions';
import { LazyRender } from '../../common/panels/LazyRender';

/**
 * The second selector has one more div and so overrides the first. It drops the border when a div
 * directly precedes the article, where Gap has already drawn a line.
 */
const Letter = styled('article')(({ theme: { look } }) => ({
  padding: '8px 0',
  'div + div > &': { borderTop: `1px solid ${look.line.strong}` },
  'div + div > div + &': { borderTop: 0 },
}));

/**
 * Both pseudo-elements grow equally, so the button sits in the middle of a line that spans the
 * full width.
 */
const Gap = styled('div')(({ theme: { look, typography } }) => ({
  display: 'flex',
  alignItems: 'center',
  '&::before, &::after': { content: '""', flex: 1, borderTop: `1px solid ${look.line.strong}` },
  '& button': {
    ...typography.caption,
    minWidth: 32,
    height: 32,
    border: `1px solid ${look.line.strong}`,
    borderRadius: look.radius.pill,
    backgroundColor: look.surface.paper,
    cursor: 'pointer',
  },
}));

interface ConversationViewProps {
  /** Oldest first. */
  readonly letters: readonly MailMessage[];
  /**
   * If it is missing or matches no letter, the newest letter counts as opened.
   */
  readonly openedId?: number;
}

/**
 * Shows the letters of a conversation, the newest on top. At first, only the opened letter is expanded, because the toolbar acts
 * on it. In a long conversation, a button shows the letters that are left out at first.
 */
export function ConversationView({ letters, openedId }: ConversationViewProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Undefined while no account is chosen; then nothing is marked as read from here.
  const marksRead = useAppSelector(
    (state) => selectChosenAccount(state)?.mailAccountCommonParams?.markAsRead,
  );
  const [areOpen, setAreOpen] = useState(false);
  /**
   * Whether the opened letter stays expanded when a second click on "Развернуть всё" collapses the others. False if the user had
   * collapsed it by hand.
   */
  const [isOneApart, setIsOneApart] = useState(true);
  /**
   * Ids of letters whose state differs from that of `areOpen` and `isOneApart`, because the user has expanded or collapsed them.
   */
  const [toggled, setToggled] = useState<ReadonlySet<number>>(new Set());
  // Nothing here sets it back to false, so the omitted letters stay visible until the component is
  // unmounted.
  const [showsAll, setShowsAll] = useState(false);
  // A copy, as the prop must keep its order for shownAtFirst and for the slice that is marked as
  // read below.
  const newestFirst = letters.toReversed();
  const [newest] = newestFirst;
  const opened = letters.find(({ id }) => id === openedId) ?? newest;
  const openedPlace = useRef<HTMLDivElement>(null);
  // Only an opened letter below the newest gets the ref. If the newest is opened, current is null
  // and nothing scrolls. The id is the dependency, so new letter objects with the same id don't
  // move the view.
  useEffect(() => {
    openedPlace.current?.scrollIntoView({ block: 'nearest' });
  }, [opened?.id]);
  // An empty conversation ends here. The return must stay below the hooks, since React needs them
  // to run in the same order on each render.
  if (!newest || !opened) return null;

  const shown = showsAll ? newestFirst : shownAtFirst(letters, opened.id).toReversed();
  const isCut = shown.length < letters.length;
  // The inequality works as an exclusive or: being in toggled flips the default. With areOpen
  // false, isOneApart true and letter 7 opened, 7 is expanded and 5 is collapsed; once toggled
  // holds both, 7 is collapsed and 5 is expanded.
  const isOpen = ({ id }: MailMessage): boolean =>
    (areOpen || (isOneApart && id === opened.id)) !== toggled.has(id);
  const markOpened = (some: readonly MailMessage[]): void => {
    if (marksRead) void dispatch(markRead(route, some, true));
  };
  const toggle = (letter: MailMessage): void => {
    const { id } = letter;
    // isOpen still gives the state before the click, so this marks a letter only when it is being
    // expanded.
    if (!isOpen(letter)) markOpened([letter]);
    const next = new Set(toggled);
    // delete returns false if the id was absent, and only then is it added. A second click thus
    // removes the exception. The change is made in a copy, because React skips an update that
    // passes the same Set.
    if (!next.delete(id)) next.add(id);
    setToggled(next);
  };

  return (
    <>
      <PanelHead title={showDirectionMarks(newest.Subject || 'Без темы')}>
        <AppIconButton
          title="Переслать всё"
          icon={<Forward size={18} />}
          clickAction={() => void dispatch(forwardMessages(route, newestFirst))}
        />
        <AppIconButton
          title="Развернуть всё"
          icon={<UnfoldVertical size={18} />}
          isOn={areOpen}
          clickAction={() => {
            // Letters still left out are not marked here, but when they are revealed.
            if (!areOpen) markOpened(shown);
            setAreOpen(!areOpen);
            // Must use toggled as it was before the reset below. Once false, the value stays
            // false, so the opened letter then collapses with the others.
            setIsOneApart(isOneApart && !toggled.has(opened.id));
            // Without this reset, letters toggled earlier would do the opposite of what the button
            // says.
            setToggled(new Set());
          }}
        />
        <AppIconButton
          title="Распечатать"
          icon={<Printer size={18} />}
          clickAction={() => void dispatch(printLetters(route, newestFirst))}
        />
      </PanelHead>
      <PanelBody>
        {shown.map((letter, place) => {
          const open = isOpen(letter);
          return (
            <div key={letter.id} ref={letter === opened && opened !== newest ? openedPlace : undefined}>
              {isCut && place === 1 && (
                <Gap>
                  <button
                    type="button"
                    aria-label={`Показать ещё ${letters.length - 3}`}
                    onClick={() => {
                      markOpened(letters.slice(0, letters.indexOf(opened)));
                      setShowsAll(true);
                    }}
                  >
                    {letters.length - 3}
                  </button>
                </Gap>
              )}
              <LazyRender height={open ? 400 : 88}>
                <Letter>
                  <LetterHead letter={letter} isFolded={!open}>
                    {open ? (
                      <MessageActions letter={letter} />
                    ) : (
                      <LinkButton onClick={() => toggle(letter)}>Раскрыть</LinkButton>
                    )}
                  </LetterHead>
                  <LetterBody letter={letter} isFolded={!open} />
                  {open && <LinkButton onClick={() => toggle(letter)}>Свернуть</LinkButton>}
                </Letter>
              </LazyRender>
            </div>
          );
        })}
      </PanelBody>
    </>
  );
}
