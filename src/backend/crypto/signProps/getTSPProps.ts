import { basename } from 'node:path';
import { cms, STAMP_REFUSALS, type pki } from '../../../../platform/crypto';
import type { TSPProps } from '../../../types/signatures';
import { report } from '../../report';
import { describeChain } from '../pkiItems';

const { stContent, stSignature, stEscStamp, stArchive } = cms.StampType;

/** Returns the time stamps of a signer. If one cannot be read, the rest of the same kind is skipped. */
export async function getTSPProps(signer: cms.Signer, filePath: string): Promise<TSPProps[]> {
  const stamps: TSPProps[] = [];
  for (const kind of [stContent, stSignature, stEscStamp, stArchive]) {
    try {
      for (const stamp of signer.timestamps(kind)) stamps.push(await describeStamp(stamp, kind));
    } catch (error) {
      const title = `Не удалось извлечь штамп времени ${kind} из подписи ${basename(filePath)}`;
      report(error, { functionName: 'getTSPProps', title });
    }
  }
  return stamps;
}

async function describeStamp(stamp: pki.TSP, Type: number): Promise<TSPProps> {
  const certificate = stamp.TSACertificate;
  const fault = await stamp.findFault();
  // Checked as of the time of the stamp, because the certificate may have expired since.
  const chain = certificate && (await stamp.examineCertificate(certificate));
  return {
    Accuracy: stamp.Accuracy,
    DataHash: stamp.DataHash.toString('hex'),
    DataHashAlgOID: stamp.DataHashAlgOID,
    HasNonce: stamp.HasNonce,
    Ordering: stamp.Ordering,
    PolicyID: stamp.PolicyID,
    SerialNumber: stamp.SerialNumber.toString('hex'),
    StampIsValid: fault === undefined,
    ...(fault && { reason: STAMP_REFUSALS[fault] }),
    ...(chain && { TSACertificate: describeChain(chain)[0] }),
    TSACertIsValid: chain?.state === 'valid',
    Time: stamp.Time,
    TsaName: stamp.TsaName,
    Type,
  };
}
