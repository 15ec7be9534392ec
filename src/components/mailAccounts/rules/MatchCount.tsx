/*
 * Asks the backend how many letters of the account match a rule, and replaces the button with the
 * result.
 */
import Typography from '@mui/material/Typography';
import { useState } from 'react';
import { invokeBackend } from '../../../store/requests/invokeBackend';
import { useAppDispatch } from '../../../store/state';
import { notifyFailure } from '../../../store/user/notifyFailure';
import type { MailProcessingRule } from '../../../types/mailRules';
import { LinkButton } from '../../common/actions/LinkButton';
import { StatusIcon } from '../../common/icons/Status';
import { useTabRoute } from '../../shell/tabPlace';

interface MatchCountProps {
  readonly accountId: number;
  readonly rule: MailProcessingRule;
}

/** Button that counts the stored letters which match the rule. */
export function MatchCount({ accountId, rule }: MatchCountProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Undefined shows the button, 'counting' the running request, and a number the result. A number
  // is never reset here: RuleActions mounts a new instance when the conditions change.
  const [count, setCount] = useState<number | 'counting'>();

  async function ask(): Promise<void> {
    setCount('counting');
    try {
      setCount(await invokeBackend('getCountMessagesMatchRule', { accountId, rule }));
    } catch (error) {
      // Brings the button back, so the user can try again.
      setCount(undefined);
      dispatch(notifyFailure(route, error));
    }
  }

  // Compares with undefined, because 0 is a valid result that must be shown.
  if (count === undefined) return <LinkButton onClick={() => void ask()}>Проверить правило</LinkButton>;
  const isCounting = count === 'counting';
  // While counting, a provisional 0 is shown in the normal colour. Only a real result of 0 turns
  // red.
  return (
    <span role="status" style={{ display: 'inline-flex', alignItems: 'center', gap: 8 }}>
      {isCounting && <StatusIcon status="working" size={16} />}
      <Typography variant="body2" color={count === 0 ? 'error' : undefined}>
        Найдено писем: {isCounting ? 0 : count}
      </Typography>
    </span>
  );
}
