/*
 * Stacks the stamp's layout, requisites, border and logo sections. They take no props: they get
 * the stamp of the surrounding tab from `useStamp` and edit it through the store, so a change made
 * in one section reaches the others on the next render. The requisites section is a summary; its
 * button dispatches an action that carries `showPdfRequisitesSettings` instead of editing the
 * lines in place.
 */
import Switch from '@mui/material/Switch';
import { Pencil } from 'lucide-react';
import type { ReactNode } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { useAppDispatch } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { StampLayoutSettings } from './StampLayoutSettings';
import { StampLogoSettings } from './StampLogoSettings';
import { useStamp } from './useStamp';

/** Form for the look of the stamp. */
export const MarkedAreaSettingsTabs = () => (
  <div style={{ display: 'flex', flexDirection: 'column', gap: 24 }}>
    <SettingWrapper title="Настройки макета">
      <StampLayoutSettings />
    </SettingWrapper>
    <SettingWrapper title="Реквизиты">
      <RequisitesPositionSettings />
    </SettingWrapper>
    <SettingWrapper title="Оформление">
      <StampBorderSwitch />
    </SettingWrapper>
    <SettingWrapper title="Логотип">
      <StampLogoSettings />
    </SettingWrapper>
  </div>
);

interface SettingRowProps {
  readonly label: string;
  readonly children: ReactNode;
}

const SettingRow = ({ label, children }: SettingRowProps) => (
  <div style={{ display: 'flex', alignItems: 'center', gap: 16, minHeight: 32 }}>
    <span style={{ flex: '0 0 88px' }}>{label}</span>
    {children}
  </div>
);

function RequisitesPositionSettings() {
  const dispatch = useAppDispatch();
  const { fullRoute, stamp, isDisabled } = useStamp();
  const { centralDisplayType, central = [] } = stamp.requisitesSettings ?? {};
  // Keeps the order of `central`, so the summary lists the enabled lines in the order the user
  // gave them. With A enabled, B disabled and C enabled it reads "(A, C)".
  const titles = central.filter(({ isEnabled }) => isEnabled).map(({ title }) => title);
  const edit = (): void => {
    const params = { showPdfRequisitesSettings: true };
    dispatch(documentsActions.changeOpenSettingsPanel({ fullRoute, params }));
  };
  return (
    <SettingRow label="Штамп">
      <EllipsisText style={{ flex: 1 }}>
        {`${centralDisplayType === 'byZode' ? 'По ГОСТу' : 'Произвольно'} (${titles.join(', ')})`}
      </EllipsisText>
      <AppIconButton title="Редактировать" icon={<Pencil />} disabled={isDisabled} clickAction={edit} />
    </SettingRow>
  );
}

function StampBorderSwitch() {
  const { stamp, isDisabled, change } = useStamp();
  // A stamp without this setting counts as having no border, so the first click stores `true`. The
  // handler spreads `mockupSettings` because the logo and the position are kept in the same object
  // and would be missing from the new one.
  const { addBorders = false } = stamp.mockupSettings ?? {};
  return (
    <label style={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
      Добавить границу на оттиск подписи
      <Switch
        checked={addBorders}
        disabled={isDisabled}
        onChange={() => change({ mockupSettings: { ...stamp.mockupSettings, addBorders: !addBorders } })}
      />
    </label>
  );
}
