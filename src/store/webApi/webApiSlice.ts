import { createSlice } from '@reduxjs/toolkit';
import { isSameInStore } from '../../shared/certificates/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { TrustedServiceRecord } from '../../types/trustedService';
import type { APIParams, ApiFiles, UploadedApiFile } from '../../types/webApi';
import { certificateRemoved } from '../certificateRemoved';
import { deleteTabData } from '../deleteTabData';
import { reducerOf as by } from '../reducerOf';
import { setterOf } from '../setterOf';

/** Commands of web services and local programs, and the web services that may request signatures. */
export interface WebApiState {
  /** Questions without an answer, oldest first. Each is shown in a dialog or in its own tab. */
  questions: readonly APIParams[];
  /** Files that a command wants to have signed or verified, by the key of the command. */
  serviceFiles: Record<string, readonly UploadedApiFile[]>;
  /** Certificates that the user has chosen to export to a web service, by the key of the command. */
  exportedCertificates: Record<string, readonly PkiItem[]>;
  /** The allowed web services, as they are stored. */
  trustedServices: readonly TrustedServiceRecord[];
  /** Copies of the settings that are being edited, by the key of their tab, such as "torgi.example:8443". */
  trustedServiceDrafts: Record<string, TrustedServiceRecord>;
}

declare module '../state' {
  interface RootState {
    readonly webApi: WebApiState;
  }
}

const initialState: WebApiState = {
  questions: [],
  serviceFiles: {},
  exportedCertificates: {},
  trustedServices: [],
  trustedServiceDrafts: {},
};

const signsWith = ({ signCertificate }: TrustedServiceRecord, certificate: PkiItem): boolean =>
  Boolean(signCertificate && isSameInStore(signCertificate, certificate));

const set = setterOf<WebApiState>();

export const webApiSlice = createSlice({
  name: 'webApi',
  initialState,
  reducers: {
    addQuestion: by((state: WebApiState, question: APIParams) => {
      state.questions = [...state.questions, question];
    }),
    removeQuestion: by((state: WebApiState, { callbackChannel, parsedURL }: APIParams) => {
      state.questions = state.questions.filter((one) => one.callbackChannel !== callbackChannel);
      delete state.serviceFiles[parsedURL.key];
      delete state.exportedCertificates[parsedURL.key];
    }),
    saveServiceFiles: by((state: WebApiState, { key, files }: ApiFiles) => {
      state.serviceFiles[key] = files;
    }),
    chooseForExport: by(
      (state: WebApiState, { key, certificates }: { key: string; certificates: readonly PkiItem[] }) => {
        state.exportedCertificates[key] = certificates;
      },
    ),
    saveTrustedServices: set('trustedServices'),
    beginServiceDraft: by(
      (state: WebApiState, { key, service }: { key: string; service: TrustedServiceRecord }) => {
        state.trustedServiceDrafts[key] = service;
      },
    ),
    /** Does nothing if the settings of the service are not being edited. */
    changeTrustedServiceDraft: by(
      (
        state: WebApiState,
        { key, serviceDraft }: { key: string; serviceDraft: Partial<TrustedServiceRecord> },
      ) => {
        const draft = state.trustedServiceDrafts[key];
        if (draft) state.trustedServiceDrafts[key] = { ...draft, ...serviceDraft };
      },
    ),
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        if (route === 'trustedServiceSettings') delete state.trustedServiceDrafts[index];
      })
      .addCase(certificateRemoved, (state, { payload: certificate }) => {
        for (const [key, draft] of Object.entries(state.trustedServiceDrafts)) {
          if (signsWith(draft, certificate)) {
            state.trustedServiceDrafts[key] = { ...draft, signCertificate: null };
          }
        }
      }),
});

export const webApiActions = webApiSlice.actions;
