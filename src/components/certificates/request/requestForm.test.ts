/*
 * Checks how a template, the entries of the user and the data of the crypto provider become the
 * contents of a certificate request. The tests first build a form with `keyForm` and pass it to
 * `requestParams`, then compare what would be sent. Owner fields and their errors need no form and
 * are tested directly, as is the reading of a data file.
 */
import { expect, it } from 'vitest';
import { BUILTIN_REQUEST_TEMPLATES } from '../../../constants/requestTemplates';
import type { CertificateRequestTemplate } from '../../../types/certificates';
import { ownerData } from './ownerData';
import { keyForm, ownerError, ownerFields, requestParams, type Typed, withSelfSigned } from './requestForm';

const [simple, businessman] = BUILTIN_REQUEST_TEMPLATES.TEMPLATES;
const provider = { isCspAvailable: true, cspVersion: '1.0', cspSecurityLvl: 'не сертифицирован' };
/**
 * The owner stays empty because these tests read only the key parameters. `more` overrides single
 * properties of the provider.
 */
const paramsOf = (template: CertificateRequestTemplate, typed: Typed = {}, more = {}) =>
  requestParams(template, {}, keyForm(template, typed, { ...provider, ...more })).CRKeyParametres;
/**
 * Collects every parameter that is exactly `true`, so `export` would appear here too if the key
 * were exportable.
 */
const usages = (params: object) =>
  Object.entries(params).flatMap(([name, isOn]) => (isOn === true ? name : []));

it('sends what the shown template asks for, and keeps the rest for another one', () => {
  const owner = { '2_5_4_3': 'Анна', '2_5_4_6': 'KZ', '1_2_643_100_5': '312780000004171' };
  const sent = (template: CertificateRequestTemplate) =>
    requestParams(template, owner, keyForm(template, {}, provider)).certificateRequests;
  // The country is locked to a preset value, so the typed "KZ" loses to "RU". A field with neither
  // entry nor preset is sent as an empty string.
  expect(sent(simple!)).toMatchObject({ '2_5_4_3': 'Анна', '2_5_4_6': 'RU', '2_5_4_10': '' });
  expect(sent(simple!)).not.toHaveProperty('1_2_643_100_5');
  expect(sent(businessman!)).toMatchObject({ '1_2_643_100_5': '312780000004171' });

  // Both units have the same OID, so the second gets the suffix ".2" instead of overwriting the
  // first.
  const unit = { ...simple!.RDN[0]!, Oid: '2.5.4.11', ProhibitChange: true };
  const RDN = ['Завод', 'Цех'].map((DefaultValue) => ({ ...unit, DefaultValue }));
  expect(sent({ ...simple!, RDN })).toEqual({ '2_5_4_11': 'Завод', '2_5_4_11.2': 'Цех' });
});

it('blames nobody for what the template gives, and for the rest it does', () => {
  const inn = { ...simple!.RDN[0]!, Oid: '1.2.643.3.131.1.1', DefaultValue: '001234567890' };
  const errorOf = (ProhibitChange: boolean) =>
    ownerFields({ ...simple!, RDN: [{ ...inn, ProhibitChange }] }).map((field) => ownerError({}, field));
  // A locked field with a preset skips the check, although the number is invalid.
  expect(errorOf(true)).toEqual([undefined]);
  // Unlocked, the same preset counts as the user's value, since nothing was typed, and is
  // rejected.
  expect(errorOf(false)).toEqual(['Не правильно введены данные']);
});

it('lets the purpose of a key decide what it may be used for, each with ticks of its own', () => {
  // The tick for `SignAndEncrypt` must not affect `Sign`: both sets have a `digitalSignature`, but
  // under different keys.
  const typed = { purpose: 'Sign', 'SignAndEncrypt.digitalSignature': false, 'Sign.keyAgreement': false };
  const extended = ['1_3_6_1_5_5_7_3_2', '1_3_6_1_5_5_7_3_4'];
  // Locked usages keep their value.
  const forSigning = ['digitalSignature', 'keyAgreement', 'nonRepudiation'];
  expect(usages(paramsOf(simple!, typed))).toEqual([...forSigning, ...extended]);
  expect(usages(paramsOf(simple!, withSelfSigned(typed, true)))).toContain('keyCertSign');
  // A template with key usages of its own ignores the typed purpose and reads the `SignAndEncrypt`
  // keys, where this usage was unticked.
  expect(usages(paramsOf(businessman!, typed))).not.toContain('digitalSignature');
});

it('states a class of signature tools only when template, provider or user name one', () => {
  // The level has a blank in it, so it can never equal the single word that is compared, and no
  // class is found.
  expect(paramsOf(simple!).certificatePolicies).toBe('');
  expect(paramsOf(simple!, {}, { cspSecurityLvl: 'KC2' }).certificatePolicies).toBe('класс средства ЭП KC2');
  const own = { ...simple!, Extensions: { issuerSignTool: { DefaultValue: 'а\\nб\\nв' } } };
  // A choice that this template does not offer.
  const typed = { policy: 'класс средства ЭП KC1', issuerSignTool_2: 'г' };
  // The typed class is not among the offered ones and there is no preset, so the policy is sent
  // empty. The typed "г" replaces only the second line, "б".
  expect(paramsOf(own, typed)).toMatchObject({
    certificatePolicies: '',
    subjectSignTool: 'Криптопровайдер Кворвекс (версия 1.0)',
    issuerSignTool_1: 'а',
    issuerSignTool_2: 'г',
    issuerSignTool_3: 'в',
  });
});

it('reads the fields of a data file that name one, and nothing else', () => {
  const person = {
    cn: { Oid: '2.5.4.3', DefaultValue: ' Анна ' },
    twice: [
      { Oid: '2.5.4.7', DefaultValue: 'Тула' },
      { Oid: '__proto__', DefaultValue: 'x' },
    ],
    snils: { Oid: '1.2.643.100.3', DefaultValue: '112-233-445 95' },
    empty: { Oid: '2.5.4.8' },
    text: 'x',
  };
  // `twice` shows that entries may come as a list. "__proto__" fails the OID pattern, `empty` has
  // no text and `text` is no object, so all three are dropped.
  expect(ownerData(person)).toEqual({
    '2_5_4_3': 'Анна',
    '2_5_4_7': 'Тула',
    '1_2_643_100_3': '11223344595',
  });
  expect(ownerData(undefined)).toEqual({});
});
