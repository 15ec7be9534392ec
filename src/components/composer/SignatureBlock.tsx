import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { editMailAccount } from '../../store/mail/accounts/editMailAccount';
import { signatureHtml } from '../../store/mail/drafts/signature';
import { followMailLink } from '../../store/mail/drafts/beginLetter';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { ActionMenu } from '../common/ActionMenu';
import { LetterFrame } from '../letter/LetterFrame';
import { useTabRoute } from '../shell/tabPlace';

const Block = styled('div')({ padding: '0 24px 0 60px' });

/** What ends the letter. Another signature of the account can be chosen for it. */
export function SignatureBlock({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const draft = useAppSelector(({ messages }) => messages.messageDrafts[index]);
  const chosen = useAppSelector(({ messages }) => messages.choosedSign[index]);
  const account = useAppSelector((state) => selectAccount(state, draft?.message.profileId ?? 0));
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const signatures = account?.mailAccountSignParams ?? [];
  if (!draft || (!chosen?.html && signatures.length === 0)) return null;
  const html = signatureHtml(chosen ?? {}, draft, account);
  return (
    <Block>
      {html && (
        <LetterFrame
          title="Подпись письма"
          html={html}
          onMailto={(link) => dispatch(followMailLink(route, link))}
        />
      )}
      {signatures.length > 1 && (
        <Button
          variant="text"
          size="small"
          endIcon={<ChevronDown size={16} />}
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
        >
          Подпись
        </Button>
      )}
      <ActionMenu
        anchor={anchor}
        close={() => setAnchor(null)}
        list={[
          ...signatures.map(({ id, name, signTextHtml, addBeforeText = false }) => ({
            text: name,
            action: () =>
              dispatch(
                messagesActions.changeChoosedSign({
                  index,
                  params: { id, html: signTextHtml, beforeText: addBeforeText },
                }),
              ),
          })),
          {
            text: 'Настроить подписи',
            beginsGroup: true,
            action: () =>
              account &&
              dispatch(editMailAccount(account, { label: 'Редактирование подписи', parentRoute: route })),
          },
        ]}
      />
    </Block>
  );
}
