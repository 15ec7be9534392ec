import { InfoHint } from '../../common/fields/InfoHint';
import { TickLine } from '../../common/fields/TickLine';

interface ReportsTickProps {
  readonly isOn: boolean;
  readonly onChange: (isOn: boolean) => void;
}

/** Checkbox that hides delivery and read receipts in other folders and lists them separately. */
export const ReportsTick = ({ isOn, onChange }: ReportsTickProps) => (
  <div style={{ display: 'flex', alignItems: 'center', gap: 8, height: 40 }}>
    <TickLine label="Уведомления" checked={isOn} onChange={() => onChange(!isOn)} />
    <InfoHint text="Папка, в которую будут отфильтрованы письма с уведомлениями о доставке и прочтении" />
  </div>
);
