/*
 * Lists the mail rules of an account in words and opens the editor for one of them. Rules and
 * folders come from the store, and changes return there through saveRules. Besides `edited`, the
 * tab remembers which rules were saved while it was shown. On leaving, it hands these ids and the
 * earlier list of rules to applyChangedRules, so the order of snapshot, saving and cleanup
 * matters.
 */
import { useEffect, useRef, useState } from 'react';
import { applyChangedRules } from '../../../store/mail/accounts/applyChangedRules';
import { selectAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { markFailedRules, saveRules } from '../../../store/mail/accounts/saveLists';
import { refreshFolders } from '../../../store/mail/folders/refreshFolders';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { MailProcessingRule } from '../../../types/mailRules';
import { LinkButton } from '../../common/actions/LinkButton';
import { useTabRoute } from '../../shell/tabPlace';
import { ItemList } from '../ItemList';
import { ListPage } from '../ListPage';
import { useAccount } from '../useAccount';
import { MailRuleEditor } from './MailRuleEditor';
import { actionsInWords, conditionsInWords, findFolder } from './ruleInWords';

const ABOUT =
  'Правила обработки входящей почты позволяют сортировать входящую почту по папкам, пересылать письма на другой адрес и настраивать автоответчик.';

/**
 * Reads the rules from the store at the moment of the call. If the effect below used the rules
 * from rendering, it would depend on them and run again after each save, which would replace the
 * snapshot too early.
 */
const rulesOf =
  (accountId: number): AppThunk<readonly MailProcessingRule[]> =>
  (_, getState) =>
    selectAccount(getState(), accountId)?.mailProcessingRules ?? [];

export function MailRulesTab({ accountId }: { readonly accountId: number }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account } = useAccount(accountId);
  const folders = useAppSelector(({ messages }) => messages.folders);
  // Set in the store when the folder list is out of date.
  const needsFolders = useAppSelector(({ messages }) => messages.needToRefreshFolders);
  const accounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts);
  const errors = useAppSelector(({ user }) => user.ruleErrors);
  const [edited, setEdited] = useState<string>();
  // What findFolder needs to tell whether the target folder of a rule exists and what it is
  // called.
  const places = { folders, accounts };

  /** Ids of the rules that were saved since this page was shown. */
  const saved = useRef<ReadonlySet<string>>(new Set());

  // This effect runs each time the page is shown, and its cleanup each time it is hidden. The cleanup applies changed rules to
  // the stored letters, if the user has ticked this in the rule (`applyToExisting`).
  useEffect(() => {
    // The rules as they were before any editing on this page, for comparison on leaving.
    const before = dispatch(rulesOf(accountId));
    // When the account changes, React runs the cleanup of the old account first, so its ids are
    // read before they are reset here.
    saved.current = new Set();
    // `saved.current` is read only when the cleanup runs, so it includes rules saved long after
    // the effect started. The work goes on in the store and is not awaited.
    return () => void dispatch(applyChangedRules(accountId, before, saved.current));
  }, [dispatch, accountId]);
  // Runs again when `errors` changes, so a rule that fails while the page is open is marked too.
  useEffect(() => dispatch(markFailedRules(route, accountId)), [dispatch, route, accountId, errors]);
  useEffect(() => {
    // Without current folders, a rule could be shown as failed just because its target folder is
    // not in the list yet.
    if (needsFolders) void dispatch(refreshFolders());
  }, [dispatch, needsFolders]);

  // A rule counts as failed if it carries the error flag or if it moves letters to a folder that
  // cannot be found. A folder id left over from a switched-off move does not matter.
  return (
    <ListPage about={ABOUT} addTitle="Добавить правило" add={() => setEdited('new')}>
      <ItemList
        title="СПИСОК ПРАВИЛ"
        items={account.mailProcessingRules ?? []}
        fewestToDeleteAll={2}
        words={{ one: ['правила', 'правило'], all: ['правил', 'все правила'] }}
        hasFailed={({ error = false, action }) =>
          error || Boolean(action.moveTo && !findFolder(places, action.moveToFolderId))
        }
        lines={(rule) =>
          [...conditionsInWords(rule), ...actionsInWords(rule, places)].map((line, place) => (
            <div key={place}>{line}</div>
          ))
        }
        end={(_, { askToDelete }) => <LinkButton onClick={askToDelete}>Удалить</LinkButton>}
        open={({ id }) => {
          setEdited(id);
          // The user has opened the rule, so it is no longer marked as failed.
          dispatch(userActions.saveErrorRule({ errorMsgs: errors, filteredId: id }));
        }}
        change={(change) => void dispatch(saveRules(route, accountId, change))}
      />
      <MailRuleEditor
        accountId={accountId}
        edited={edited}
        close={() => setEdited(undefined)}
        onSave={(id) => (saved.current = new Set([...saved.current, id]))}
      />
    </ListPage>
  );
}
