// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { AppTheme } from '../theme/AppTheme';
import { ItemList } from './ItemList';

// `shown` has the item on while `stored` already has it off. Toggling must write the opposite of
// the shown value, which is false. Inverting the stored value would give true and fail the test.
it('switches off what the user sees switched on, although the change before was refused', () => {
  const shown = [{ id: '1', name: 'Счета', enable: true }];
  let stored = [{ ...shown[0]!, enable: false }];
  render(
    <AppTheme>
      <ItemList
        title="Правила"
        items={shown}
        fewestToDeleteAll={2}
        words={{ one: ['', ''], all: ['', ''] }}
        hasFailed={() => false}
        lines={() => null}
        end={(_, { toggle }) => <button onClick={toggle}>Остановить</button>}
        open={() => {}}
        change={(change) => void (stored = [...change(stored)])}
      />
    </AppTheme>,
  );
  // `items` never changes between the presses, so the switch and the custom button must both write
  // false.
  for (const press of [screen.getByRole('switch', { name: 'Счета' }), screen.getByText('Остановить')]) {
    fireEvent.click(press);
    expect(stored).toMatchObject([{ enable: false }]);
  }
});
