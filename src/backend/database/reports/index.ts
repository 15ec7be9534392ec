export {
  addReportInfo,
  applyNewReportForMessage,
  applyReportInfosForNewMessage,
  getRportsInfos,
  readReceiptWasSent,
} from './reports';
