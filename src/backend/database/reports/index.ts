export {
  addReportInfo,
  applyNewReportForMessage,
  getFolderOfReported,
  applyReportInfosForNewMessage,
  getRportsInfos,
  markReadReceiptSent,
} from './reports';
