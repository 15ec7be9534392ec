/*
 * Shows the mailings of one account as a list, together with the editor that creates or changes
 * one of them. The items are read from the store through useAccount, and a change made in the list
 * goes back as a dispatched saveMailings, so the tab keeps no copy of its own. Its only local
 * state is `edited`, which connects the list and the add button to the editor. Marks for failed
 * mailings take a separate path: the store's `mailingErrors` trigger markFailedMailings.
 */
import { styled } from '@mui/material/styles';
import { useEffect, useState } from 'react';
import { extractEmailsToDisplay } from '../../../shared/mail/addresses';
import { markFailedMailings, saveMailings } from '../../../store/mail/accounts/saveLists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { MailingSettings } from '../../../types/mailRules';
import { EllipsisText } from '../../common/text/EllipsisText';
import { MoreActionsMenu } from '../../common/actions/MoreActionsMenu';
import { useTabRoute } from '../../shell/tabPlace';
import { ItemList } from '../ItemList';
import { ListPage } from '../ListPage';
import { useAccount } from '../useAccount';
import { FileMailingEditor } from './FileMailingEditor';

const ABOUT =
  'Настройте автоматическую рассылку файлов в виде почтовых писем. Укажите папки, из которых будут забраны файлы, задайте параметры, необходимые для формирования письма и запустите рассылку.';

const Line = styled(EllipsisText)(({ theme: { palette } }) => ({
  '& > .title': { color: palette.text.secondary },
}));

/** List of the automatic mailings. They regularly send the files that were put into certain folders. */
export function MailingsTab({ accountId }: { readonly accountId: number }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account } = useAccount(accountId);
  const errors = useAppSelector(({ user }) => user.mailingErrors);
  // Holds the id of the mailing in the editor, 'new' while one is created, or undefined when
  // nothing is being edited.
  const [edited, setEdited] = useState<string>();

  // `errors` is not read inside the effect, but must stay a dependency so that newly reported
  // failures are marked while the tab is shown. The result of dispatch is returned to React, which
  // accepts only undefined or a cleanup function here, so the thunk must not become async.
  useEffect(() => dispatch(markFailedMailings(route, accountId)), [dispatch, route, accountId, errors]);

  // Used for the list's `open` as well as for the first menu entry, so both ways clear the failure
  // mark.
  const open = ({ id }: MailingSettings): void => {
    setEdited(id);
    // The user has opened the mailing, so it is no longer marked as failed.
    dispatch(userActions.saveErrorMailing({ errorMsgs: errors, filteredId: id }));
  };

  // An account without mailings may have no list at all, hence the fallback to an empty one.
  return (
    <ListPage about={ABOUT} addTitle="Добавить рассылку" add={() => setEdited('new')}>
      <ItemList
        title="Список рассылок"
        items={account.mailAccountMailings ?? []}
        fewestToDeleteAll={1}
        words={{ one: ['рассылки', 'рассылку'], all: ['рассылок', 'все рассылки'] }}
        hasFailed={({ error }) => error}
        lines={({ recipients, messageText }) => (
          <>
            <Line>
              <span className="title">Кому</span>&nbsp;{extractEmailsToDisplay(recipients)}
            </Line>
            <Line>
              <span className="title">Текст</span>&nbsp;{messageText}
            </Line>
          </>
        )}
        end={(mailing, { toggle, askToDelete }) => (
          <MoreActionsMenu
            list={[
              { text: 'Редактировать', action: () => open(mailing) },
              { text: mailing.enable ? 'Остановить' : 'Запустить', action: toggle },
              { text: 'Удалить', action: askToDelete },
            ]}
          />
        )}
        open={open}
        change={(change) => void dispatch(saveMailings(route, accountId, change))}
      />
      <FileMailingEditor accountId={accountId} edited={edited} close={() => setEdited(undefined)} />
    </ListPage>
  );
}
