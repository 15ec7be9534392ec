/*
 * Checks which keys of a record get into the column lists for INSERT and UPDATE.
 */
import { expect, it } from 'vitest';
import { paramsToQueryString, paramsToUpdateString } from './statements';

it('lists the filled columns of a record, and nothing that is no column of the table', () => {
  const contact = {
    id: 0,
    name: '',
    email: null,
    city: false,
    'x) VALUES (1); --': 1,
    constructor: 1,
    note: undefined,
  };
  // 0 and '' count as filled, unlike null, false and undefined. `constructor` is inherited by
  // every plain object, so only a check for own keys keeps it out.
  expect(paramsToQueryString('local_contacts', contact)).toEqual({
    fields: '"id", "name"',
    values: '@id, @name',
  });
  expect(paramsToUpdateString('local_contacts', contact)).toBe('"id" = @id, "name" = @name');
  expect(paramsToQueryString('Group', {})).toEqual({ fields: '', values: '' });
});
