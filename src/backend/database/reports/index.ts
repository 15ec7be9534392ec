export {
  addReportInfo,
  applyNewReportForMessage,
  applyReportInfosForNewMessage,
  getRportsInfos,
} from './reports';
