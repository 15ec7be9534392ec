/*
 * Serves a command with which a web service orders a certificate request. The service's parameters
 * become a template, either checked as sent or derived from a certificate; the user works on it in
 * the window, and the outcome goes back to the service. Bad templates and a cancellation end the
 * command with an `ApiFailure` under the name of the parameters step, since the result step begins
 * only after the user has answered.
 */
import type { pki } from '../../../../platform/crypto';
import { attributeOid } from '../../../../platform/crypto/x509/names';
import { ExtendedKeyUsage, keyUsageLocalize, NameProperties } from '../../../constants/certificateNames';
import type { CertificateRequestTemplate, RequestNameField, UsageEntry } from '../../../types/certificates';
import { x509toObject } from '../../crypto/pkiItems';
import { isTemplate } from '../../crypto/requestTemplates';
import { certStore } from '../../singletons';
import { ApiFailure, DENIED } from '../ApiFailure';
import { answerService } from '../answerService';
import { askParameters, asRecord, asText, defaultDiagnostics } from '../askParameters';
import { askUser } from '../askUser';
import { isLocal, setMethod, type Command } from '../runningCommands';

const PARAMETERS = 'certrequests.parameters';
const RESULT = 'certrequests.base64';

/** Lets the user create a certificate request from a template or a certificate that the service sends. */
export async function runCertificateRequests(command: Command): Promise<void> {
  // A local call has no service that could receive the result.
  if (isLocal(command)) throw new Error('Only a web service can get certificate requests');
  const diagnostics = await defaultDiagnostics();
  const { result } = await askParameters(command, PARAMETERS, { diagnostics });
  const { template, templateType } = asRecord(asRecord(result).props);
  // Any other `templateType`, even a missing one, means that `template` holds a certificate.
  const wish =
    templateType === 'JSONTemplate'
      ? templateIn(template)
      : templateAfter(x509toObject(asText(asRecord(template).certificateBase64)));
  const answer = await askUser('certificateRequest', command, { template: wish });
  if (answer.isCanceled) throw new ApiFailure(PARAMETERS, DENIED);
  // Must come after the check for cancellation and before sending, so that the command is in its
  // result step when the answer goes out.
  setMethod(command, RESULT);
  const params = {
    id: command.id,
    certificaterequestBase64: certStore.objectTox509(answer.cert).toString('base64'),
    friendlyName: answer.cert.subjectFriendlyName ?? '',
  };
  await answerService(command, JSON.stringify({ jsonrpc: '2.0', method: RESULT, params }));
}

/** Adds the lists that a service's template lacks. Throws if the window cannot show the template. */
function templateIn(given: unknown): CertificateRequestTemplate {
  // Null, a list or a plain text becomes an empty record here, so it is reported as an empty
  // template.
  const template = asRecord(given);
  if (Object.keys(template).length === 0)
    throw new ApiFailure(PARAMETERS, 'Property "template" must not be empty');
  // The defaults replace only missing fields. A null `RDN` stays null and is left for `isTemplate`
  // to judge.
  const { RDN = [], Extensions = {} } = template;
  const whole = { ...template, RDN, Extensions };
  if (!isTemplate(whole)) throw new ApiFailure(PARAMETERS, 'Wrong parameters "template"');
  return whole;
}

const templateAfter = (certificate: pki.Certificate): CertificateRequestTemplate => ({
  Description: '',
  FriendlyName: '',
  RDN: getRDN(certificate),
  Extensions: {
    KeyUsage: getKeyUsageParameter(certificate.keyUsageString, keyUsageLocalize),
    ExtendedKeyUsage: getKeyUsageParameter(certificate.enhancedKeyUsage, ExtendedKeyUsage),
  },
  MarkExportable: false,
});

/**
 * The name may come from a certificate. Without the check for own properties, a name such as
 * "constructor" would yield an inherited function instead of a label.
 */
const labelOf = (names: Readonly<Record<string, string>>, name: string): string =>
  Object.hasOwn(names, name) ? names[name]! : '';

/** Returns the name fields of the certificate's owner. The user cannot change them. */
const getRDN = ({ subjectName }: pki.Certificate): RequestNameField[] =>
  subjectName
    .split(/\r?\n/)
    .filter(Boolean)
    .toReversed()
    .map((line) => {
      // Only the first equals sign separates: "CN=a=b" gives the name "CN" and the value "a=b". A
      // line without one becomes a name with an empty value.
      const [Name = ''] = line.split('=', 1);
      return {
        Name,
        Oid: attributeOid(Name) ?? '',
        SettingsValues: [],
        LocalizedName: labelOf(NameProperties, Name) || Name,
        DefaultValue: line.slice(Name.length + 1),
        ProhibitAnyValue: false,
        ProhibitChange: true,
        ProhibitEmpty: true,
      };
    });

/**
 * Names may be written with underscores, but the labels are looked up with dots: "1_2_3" becomes
 * "1.2.3". A name without a label stays in the list with an empty `LocalizedName`.
 */
const getKeyUsageParameter = (
  names: readonly string[],
  labels: Readonly<Record<string, string>>,
): UsageEntry[] =>
  names.map((name) => ({
    Name: name.replaceAll('_', '.'),
    LocalizedName: labelOf(labels, name.replaceAll('_', '.')),
    DefaultValue: true,
    ProhibitChange: true,
  }));
