export {
  addReportInfo,
  applyNewReportForMessage,
  getFolderOfReported,
  applyReportInfosForNewMessage,
  getRportsInfos,
  readReceiptWasSent,
} from './reports';
