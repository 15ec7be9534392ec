import { ChoiceField } from '../../common/fields/ChoiceField';
import { InputField } from '../../common/fields/InputField';
import type { ConnectionErrors, ConnectionValues } from './connectionForm';

const PERIODS: Readonly<Record<string, string>> = {
  '604800 s': '7 дней',
  '5184000 s': '2 месяца',
  '7776000 s': '3 месяца',
  '0 s': 'За всё время',
};

const NAME_HINT = 'Его увидят получатели';

interface NameAndPeriodProps {
  readonly values: ConnectionValues;
  readonly errors: ConnectionErrors;
  readonly change: (changes: Partial<ConnectionValues>) => void;
  /** The user has just reached these fields, so the first one gets the focus. */
  readonly isNext?: boolean;
}

/** Fields for the name of an account and the age of the letters to fetch. They must be placed in `Fields`. */
export const NameAndPeriod = ({
  values: { name, syncPeriod },
  errors,
  change,
  isNext,
}: NameAndPeriodProps) => (
  <>
    <InputField
      label="Имя аккаунта"
      hint={NAME_HINT}
      placeholder={NAME_HINT}
      value={name}
      error={errors.name}
      autoFocus={isNext}
      inputProps={{ name: 'name' }}
      onChange={(text) => change({ name: text })}
    />
    <div className="wide">
      <ChoiceField
        label="Забрать письма за"
        value={syncPeriod}
        // Earlier versions stored other periods, which must stay selected.
        choices={
          syncPeriod in PERIODS
            ? PERIODS
            : { ...PERIODS, [syncPeriod]: `За ${Number.parseInt(syncPeriod, 10)} секунд` }
        }
        onChange={(period) => change({ syncPeriod: period })}
      />
    </div>
  </>
);
