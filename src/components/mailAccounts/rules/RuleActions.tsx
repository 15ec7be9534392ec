/*
 * Shows the actions of a rule as a list of checkboxes, each with its options beside or below it.
 * The values live in the editor's form: `action` comes in, and each change goes out through `act`
 * as a partial update, so the only local state is whether the panel for choosing a folder is open.
 * Fields below a checkbox appear only while it is ticked. The last line is no action but the wish
 * to apply the rule to stored letters, and it brings in MatchCount.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { styled } from '@mui/material/styles';
import Typography from '@mui/material/Typography';
import { Fragment, type ReactNode, useState } from 'react';
import { getObjectEntries } from '../../../shared/objects';
import type { MailProcessingRule, RuleAction, RuleActionName } from '../../../types/mailRules';
import { EllipsisText } from '../../common/text/EllipsisText';
import { FieldError } from '../../common/fields/FieldError';
import { FileName } from '../../common/text/FileName';
import { InfoHint } from '../../common/fields/InfoHint';
import { InputField } from '../../common/fields/InputField';
import { LinkButton } from '../../common/actions/LinkButton';
import { TickLine } from '../../common/fields/TickLine';
import { MoveToFolderPanel } from '../../mail/folders/MoveToFolderPanel';
import { CustomSelectSign } from '../CustomSelectSign';
import { RuleRecipientsField } from '../RuleRecipientsField';
import { useAccount } from '../useAccount';
import { useFolderDialog } from '../useFolderDialog';
import type { FormErrors } from '../useShownErrors';
import { MatchCount } from './MatchCount';

/**
 * Most characters in the text of an automatic answer.
 */
const LONGEST_ANSWER = 256;
const MOST_ADDRESSES = 3;

/**
 * The selectors go by element and class. A child div without the class `line` is taken for the
 * fields of an action and indented by 23 pixels, so a new row that should align with the
 * checkboxes has to use Line.
 */
const Actions = styled('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'flex-start',
  // If a line is too long, the name of the folder is cut off, not the label before it.
  '& > .line .MuiFormControlLabel-root': { flexShrink: 0 },
  // The fields of an action are close below its checkbox.
  '& > div:not(.line, .MuiFormControl-root)': { display: 'flex', flexDirection: 'column', gap: 8 },
  '& > div:not(.line), & > .MuiFormControl-root': {
    alignSelf: 'stretch',
    width: 'auto',
    margin: '4px 0 8px 23px',
  },
});

interface RuleActionsProps {
  readonly accountId: number;
  /** The rule with the current values of the form. */
  readonly rule: MailProcessingRule;
  /**
   * Required, so that options can be read here without a fallback for absent ones.
   */
  readonly action: Required<RuleAction>;
  /** The name of the folder that letters are moved to. */
  readonly target: string | undefined;
  /**
   * Only the errors that should be visible already, by field. Those of the text fields appear
   * below the input, those of the folders below the line.
   */
  readonly errors: FormErrors;
  /** The latest correspondents of the account. */
  readonly recent: readonly string[];
  /** Checks again which folders of the form are missing. */
  readonly look: () => Promise<ReadonlySet<string>>;
  /** Changes the action. With `field`, the errors of that field are shown from then on. */
  readonly act: (changes: Partial<RuleAction>, field?: string) => void;
}

/**
 * Unticking an action usually changes nothing but its flag: the answer text, the recipients and
 * the target folder stay in the form and are back when it is ticked again. The folder for
 * attachments is the exception. Each click on its checkbox empties the path, and the field is
 * touched at once, so its error can appear before the user chooses a folder.
 */
export function RuleActions({
  accountId,
  rule,
  action,
  target,
  errors,
  recent,
  look,
  act,
}: RuleActionsProps) {
  // An account without signatures may have no list, so an empty one is used.
  const { mailAccountSignParams: signatures = [] } = useAccount(accountId).account;
  const chooseFolder = useFolderDialog();
  // Whether the panel with the mail folders is open. Attachments use the folder dialog instead,
  // because they are saved outside the mailbox.
  const [isChoosing, setIsChoosing] = useState(false);

  // Chooses the folder for attachments. No field is passed to `act`, because its errors are
  // already visible: through the checkbox, or from the start for a stored rule.
  async function chooseAttachmentsFolder(): Promise<void> {
    const saveAttachmentsPath = await chooseFolder();
    // If nothing was chosen, the old path is kept only as long as its folder still exists. The
    // fresh look finds a folder deleted in the meantime, and the path is emptied so that the line
    // says "Папка не указана".
    if (saveAttachmentsPath) act({ saveAttachmentsPath });
    else if ((await look()).has(action.saveAttachmentsPath)) act({ saveAttachmentsPath: '' });
  }

  // Builds a checkbox that flips one flag. With `isShownAtOnce`, the field is touched as well:
  // tick('moveTo', …, true) on an unticked box calls act({ moveTo: true }, 'moveTo'), and a
  // missing target folder is reported immediately. The other actions leave this out, so an answer
  // text or a recipient is not demanded before the user had a chance to enter it.
  const tick = (field: RuleActionName | 'applyToExisting', label: string, isShownAtOnce = false) => (
    <TickLine
      {...{ label }}
      checked={action[field]}
      onChange={() => act({ [field]: !action[field] }, isShownAtOnce ? field : undefined)}
    />
  );

  /** The actions, in the order in which they are shown. */
  const lines: Readonly<Record<RuleActionName, ReactNode>> = {
    moveTo: (
      <Line error={errors.moveTo}>
        {tick('moveTo', 'Поместить в...', true)}
        <LinkButton disabled={!action.moveTo} onClick={() => setIsChoosing(true)}>
          <EllipsisText>{target ?? 'Выбрать папку'}</EllipsisText>
        </LinkButton>
      </Line>
    ),
    markAsRead: tick('markAsRead', 'Пометить как прочитанное'),
    autoReply: (
      <>
        {tick('autoReply', 'Автоматический ответ')}
        {action.autoReply && (
          <div>
            <InputField
              label="Текст ответа"
              placeholder="Ответить следующим текстом..."
              value={action.autoReplyMessage}
              error={errors.autoReply}
              minRows={4}
              maxLength={LONGEST_ANSWER}
              onChange={(autoReplyMessage) => act({ autoReplyMessage }, 'autoReply')}
            />
            <CustomSelectSign
              hasUsual
              signatures={signatures}
              value={action.autoReplySignId}
              onChange={(autoReplySignId) => act({ autoReplySignId })}
            />
          </div>
        )}
      </>
    ),
    autoForward: (
      <>
        {tick('autoForward', 'Переслать письмо')}
        {action.autoForward && (
          <RuleRecipientsField
            label="Кому переслать"
            value={action.autoForwardRecipients}
            error={errors.autoForward}
            recent={recent}
            limit={MOST_ADDRESSES}
            onChange={(autoForwardRecipients) => act({ autoForwardRecipients }, 'autoForward')}
          />
        )}
      </>
    ),
    saveAttachments: (
      <Line error={errors.saveAttachments}>
        <TickLine
          label="Сохранить вложения из письма в"
          checked={action.saveAttachments}
          onChange={() =>
            act({ saveAttachments: !action.saveAttachments, saveAttachmentsPath: '' }, 'saveAttachments')
          }
        />
        <LinkButton disabled={!action.saveAttachments} onClick={() => void chooseAttachmentsFolder()}>
          <EllipsisText>
            {action.saveAttachmentsPath ? <FileName name={action.saveAttachmentsPath} /> : 'Папка не указана'}
          </EllipsisText>
        </LinkButton>
      </Line>
    ),
    finishProcessing: (
      <Line>
        {tick('finishProcessing', 'Прекратить выполнение дальнейших правил')}
        <InfoHint text="Все правила, которые находятся ниже, будут игнорироваться. Правила, расположенные выше, выполняются по умолчанию." />
      </Line>
    ),
  };

  // The entries of `lines` are drawn in the order in which they are written above. MatchCount has
  // a key made of the conditions and `isAtLeastOne`, so changing either mounts a new one and the
  // outdated number disappears, while a new name or action keeps it. The key of MoveToFolderPanel
  // changes whenever it opens or closes, which discards its inner state, so it starts from
  // `chosenFolderId` each time. Choosing a folder there stores only its id, and the name comes
  // back from the editor as `target`.
  return (
    <>
      <Actions>
        {getObjectEntries(lines).map(([name, line]) => (
          <Fragment key={name}>{line}</Fragment>
        ))}
        <Line>
          {tick('applyToExisting', 'Применить к существующим письмам')}
          {action.applyToExisting && (
            <MatchCount
              key={JSON.stringify([rule.conditions, rule.isAtLeastOne])}
              accountId={accountId}
              rule={rule}
            />
          )}
        </Line>
        {action.applyToExisting && (
          <div>
            <Typography variant="caption" color="textSecondary">
              Начнется, когда вы уйдете с этой вкладки
              {action.autoReply && '. Автоматический ответ – только на письма за последнюю неделю'}
            </Typography>
          </div>
        )}
      </Actions>
      <MoveToFolderPanel
        key={String(isChoosing)}
        isOpen={isChoosing}
        close={() => setIsChoosing(false)}
        chosenFolderId={action.moveToFolderId}
        choose={({ targetFolderId }) => act({ moveToFolderId: targetFolderId })}
      />
    </>
  );
}

/** An action with its options and its error message. */
const Line = ({ error, children }: { readonly error?: string; readonly children: ReactNode }) => (
  <div className="line" style={{ maxWidth: '100%' }}>
    <div style={{ display: 'flex', alignItems: 'center', gap: 16 }}>{children}</div>
    {error && (
      <FormHelperText error role="alert">
        <FieldError text={error} />
      </FormHelperText>
    )}
  </div>
);
