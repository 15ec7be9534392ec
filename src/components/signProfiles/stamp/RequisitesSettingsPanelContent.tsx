/*
 * Lists the stamp's lines and lets the user pick between the fixed set and a free one. In the
 * fixed mode only lines marked `isZode` appear, without controls; in the free mode the lines can
 * be reordered, hidden and edited. Reordering replaces the whole `central` array through `change`,
 * while edits to one line go to the store by its index.
 */
import { useState } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { useAppDispatch } from '../../../store/state';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { RequisiteAsListItem } from './RequisiteAsListItem';
import { useStamp } from './useStamp';

/** Form for the lines of the stamp: which are printed, with which text, and in which order. */
export function RequisitesSettingsPanelContent() {
  const dispatch = useAppDispatch();
  const { fullRoute, stamp, certificate, change } = useStamp();
  const { requisitesSettings } = stamp;
  const { centralDisplayType = 'byZode', central = [] } = requisitesSettings ?? {};
  const [dragged, setDragged] = useState<number>();
  const isFree = centralDisplayType === 'arbitrary';
  // When this is 1, the switch of the one enabled line is locked, so the user cannot empty the
  // stamp from this list.
  const enabledCount = central.filter(({ isEnabled }) => isEnabled).length;

  const swap = (one: number, other: number): void => {
    const [a, b] = [central[one], central[other]];
    // Stepping up from the first line asks for index -1 and stepping down from the last for
    // `central.length`; both read undefined and end here.
    if (!a || !b || one === other) return;
    // `with` returns copies, so the array in the store is not mutated. Swapping 0 and 2 in [A, B,
    // C] gives [C, B, C], then [C, B, A].
    change({ requisitesSettings: { ...requisitesSettings, central: central.with(one, b).with(other, a) } });
  };

  return (
    <>
      <ChoiceField
        label="Отображать"
        value={centralDisplayType}
        choices={{ byZode: 'По ГОСТу', arbitrary: 'Произвольно' }}
        onChange={(next) =>
          change({ requisitesSettings: { ...requisitesSettings, centralDisplayType: next } })
        }
      />
      <ul style={{ margin: '16px 0 0', padding: 0, listStyle: 'none' }}>
        {central.map(
          (requisite, index) =>
            (isFree || requisite.isZode) && (
              <RequisiteAsListItem
                // The title, not the index, so that an open editor moves with its line.
                key={requisite.title}
                requisite={requisite}
                certificate={certificate}
                isFree={isFree}
                isLastEnabled={requisite.isEnabled === true && enabledCount === 1}
                onChange={(changes) => {
                  // `index` counts positions in the full `central`, since lines that are not shown
                  // are skipped inside `map` and not filtered out beforehand.
                  dispatch(documentsActions.setPdfCertRequisiteByIndex({ fullRoute, index, ...changes }));
                }}
                onStep={(by) => swap(index, index + by)}
                onDrag={() => setDragged(index)}
                onDrop={() => dragged !== undefined && swap(dragged, index)}
              />
            ),
        )}
      </ul>
    </>
  );
}
