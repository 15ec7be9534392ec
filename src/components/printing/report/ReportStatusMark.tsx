import { Circle, Path, Svg } from '@react-pdf/renderer';
import { BAD, GOOD } from './reportLines';

/** A check mark or an exclamation mark, so that the verdict does not depend on colour alone. */
export const ReportStatusMark = ({ isValid }: { readonly isValid: boolean }) => (
  <Svg viewBox="0 0 24 24" width={14} height={14}>
    <Circle cx={12} cy={12} r={12} fill={isValid ? GOOD : BAD} />
    <Path
      d={isValid ? 'M6.5 12.5l3.7 3.7 7.3-7.9' : 'M12 6v7M12 17.4v.1'}
      fill="none"
      stroke="#fff"
      strokeWidth={2.4}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </Svg>
);
