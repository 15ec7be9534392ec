import FormControlLabel from '@mui/material/FormControlLabel';
import { useEffect, useRef, useState } from 'react';
import { APP_WITH_MAIL } from '../../constants/build';
import type { GlobalOption } from '../../constants/globalOptions';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import { invokeBackend } from '../../store/requests/invokeBackend';
import { useAppDispatch } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import { AppCheckbox } from '../common/fields/AppCheckbox';
import { useTabRoute } from '../shell/tabPlace';

const TEXTS: Readonly<Record<GlobalOption, string>> = {
  useEncKuPolicyKeyAgreement: 'Проверять флаг keyAgreement для сертификата ключа получателя',
  strictZodeForMail: 'Использовать набор алгоритмов шифрования для почтовых соединений',
  strictZodeForApi: 'Использовать набор алгоритмов шифрования для подключений по API',
};

function CryptoOption({ option }: { readonly option: GlobalOption }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [isOn, setIsOn] = useState<boolean>();
  const stored = useRef(false);

  useEffect(() => {
    const tell = (errors: unknown) => dispatch(notifyFailure(route, errors));
    // If the user has clicked before the stored value arrives, their choice stays.
    invokeBackend('getGlobalOption', option).then((value) => {
      setIsOn((shown) => shown ?? value);
      stored.current = value;
    }, tell);
  }, [dispatch, option, route]);

  /** If saving fails, the checkbox returns to the stored value. */
  async function change(value: boolean): Promise<void> {
    setIsOn(value);
    try {
      await invokeBackend('setGlobalOption', { option, value });
      // `useEncKuPolicyKeyAgreement` affects which certificates can be used for encryption, so forget earlier results.
      dispatch(certificatesActions.forgetNotForEncryption());
      stored.current = value;
    } catch (errors) {
      setIsOn(stored.current);
      dispatch(notifyFailure(route, errors));
    }
  }

  return (
    <FormControlLabel
      control={<AppCheckbox checked={isOn ?? false} onChange={(_, value) => void change(value)} />}
      label={TEXTS[option]}
      sx={{ display: 'flex', ml: '-9px', mr: 0 }}
    />
  );
}

/** Options for the whole program. They take effect with the next operation. */
export const AdvancedCryptoOptions = () =>
  (Object.keys(TEXTS) as GlobalOption[])
    .filter((option) => APP_WITH_MAIL || option !== 'strictZodeForMail')
    .map((option) => <CryptoOption key={option} option={option} />);
