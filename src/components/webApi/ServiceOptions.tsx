/*
 * Draws the three switches of a web service for both an editable form and a read-only panel. The
 * caller supplies the current values, the wrapper for each group and, for editing, `change`. No
 * state is kept here: a click only reports the new value, and the tick moves when the caller
 * passes an updated `service`.
 */
import type { ComponentType, ReactNode } from 'react';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { InfoHint } from '../common/fields/InfoHint';
import { TickLine } from '../common/fields/TickLine';

type Switches = Pick<
  TrustedServiceRecord,
  'archivedCopy' | 'diagnosticBackgroundMode' | 'verifySignBackgroundMode'
>;

interface ServiceOptionsProps {
  readonly service: Switches;
  /** If omitted, the options are read-only. */
  readonly change?: (changes: Switches) => void;
  /** Wraps each group of options. */
  readonly Section: ComponentType<{ readonly title: string; readonly children: ReactNode }>;
}

/** Options of a web service: what it may do without asking, and whether copies of its documents are kept. */
export function ServiceOptions({ service, change, Section }: ServiceOptionsProps) {
  // Reports just the switched field, so the caller has to merge it into the record. If
  // `archivedCopy` is true, a click calls `change({ archivedCopy: false })`; a field that is not
  // set yet is reported as true.
  const tick = (name: keyof Switches, label: string) => (
    <TickLine
      label={label}
      checked={service[name]}
      disabled={!change}
      onChange={() => change?.({ [name]: !service[name] })}
    />
  );
  return (
    <>
      <Section title="Сохранение результатов">
        <span style={{ display: 'flex', alignItems: 'center', gap: 6 }}>
          {tick('archivedCopy', 'Создать копию в Архиве')}
          <InfoHint text="Позволяет создавать копии файлов в папке Архив." />
        </span>
      </Section>
      <Section title="Дополнительно">
        {tick(
          'diagnosticBackgroundMode',
          `Разрешить ${change ? 'проведение диагностики' : 'запуск диагностики'} приложения в\u00a0фоновом режиме`,
        )}
        {tick('verifySignBackgroundMode', 'Разрешить проведение проверки подписи в\u00a0фоновом режиме')}
      </Section>
    </>
  );
}
