/*
 * Defines how the Archive panel reads and changes the files of a tab, for each type of panel. Both
 * entries read the same list in the store, but files for signing are removed by path, while those
 * for checking form a tree and are removed as branches by id.
 */
import { documentsActions } from '../../../store/documents/documentsSlice';
import { addFileToReverseTab } from '../../../store/documents/verify/extractContents';
import type { Area } from '../../shell/area';

export const documentTargets: Area['documentTargets'] = {
  sign: {
    held: ({ documents }, route) => documents.uploadedForProcessFiles[route],
    add: (data, fullRoute) => documentsActions.saveUploadedForProcessFiles({ fullRoute, data }),
    remove: (files, fullRoute) =>
      documentsActions.deleteUploadedForProcessFiles({ fullRoute, path: files.map(({ path }) => path) }),
  },
  reverse: {
    held: ({ documents }, route) => documents.uploadedForProcessFiles[route],
    add: (files, route) => addFileToReverseTab(route, files),
    remove: (files, fullRoute) =>
      documentsActions.removeBranchInTree({ fullRoute, branchId: files.map(({ id }) => id) }),
  },
};
