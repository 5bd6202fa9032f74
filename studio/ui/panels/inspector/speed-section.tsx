/*
 * Shows and changes how clips play their source: speed, reverse, frame blending, and either time
 * remapping or a speed ramp. Clips that can be remapped form a subset with ids of their own, and
 * the rows for blending and remapping read and write just these. Speed and reverse are disabled
 * while any of the subset is remapped. A new speed goes through a generator that stretches one
 * clip after another; refusals and cuts are told once it has ended.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { runInTurn } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Extrapolation, TimelineItem } from '@/document/records'
import { rateStretchItem, requestReverseItems, setTimeRemapEnabled } from '@/editing/clips/clip-modes'
import { collectLinkedTargets } from '@/editing/clips/edit-limits'
import { watchCuts } from '@/editing/cut-notice'
import type { Outcome } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch } from './property-edits'
import { NumberRow } from './property-fields'
import { NumberFieldRow, PropertySection } from './property-rows'

/**
 * The three sets differ on purpose of use: a lottie plays a source but can be neither reversed nor
 * remapped, and a model can be reversed but not remapped.
 */
const PLAYS_SOURCE = new Set(['video', 'audio', 'lottie', 'graphic', 'composition', 'model'])
const CAN_REVERSE = new Set(['video', 'audio', 'model'])
const CAN_REMAP = new Set(['video', 'composition'])

export function playsSource({ type }: TimelineItem): boolean {
  return PLAYS_SOURCE.has(type)
}

export function SpeedSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const itemIds = idsOf(items)
  const remappable = useMemo(() => items.filter(({ type }) => CAN_REMAP.has(type)), [items])
  const remappableIds = idsOf(remappable)
  // Can be 'mixed' besides true and false. Speed and reverse are disabled for true and 'mixed'
  // alike, while the source time row needs a plain true.
  const isRemapped = mixedPropertyValue(remappable, isTimeRemapped, false)
  const label = translate('editor.inspector.speed')
  // The section starts open when at least one clip departs from plain playing. The field works in
  // percent, so a typed 150 is passed on as a speed of 1.5.
  return (
    <PropertySection
      title={label}
      defaultOpen={items.some((item) => (item.speed ?? 1) !== 1 || item.isReversed || isTimeRemapped(item))}
    >
      <NumberFieldRow
        label={label}
        value={percentOf(mixedPropertyValue(items, (item) => item.speed, 1))}
        unit="%"
        min={10}
        max={1600}
        disabled={isRemapped !== false}
        onCommit={(percent) => changeSpeed(itemIds, percent / 100)}
      />
      {items.some(({ type }) => CAN_REVERSE.has(type)) && (
        <SwitchRow
          label={translate('editor.inspector.reverse')}
          checked={mixedPropertyValue(items, (item) => item.isReversed, false)}
          disabled={isRemapped !== false}
          onChange={() => requestReverseItems(itemIds)}
        />
      )}
      {remappable.length > 0 && (
        <>
          <ChoiceRow
            label={translate('editor.inspector.frameBlending')}
            tooltip={translate('editor.inspector.frameBlendingHint')}
            value={mixedPropertyValue<'none' | 'mix' | 'interpolate'>(
              remappable,
              (item) => item.frameBlending,
              'none',
            )}
            options={[
              ['none', translate('editor.inspector.blending.none')],
              ['mix', translate('editor.inspector.blending.mix')],
              ['interpolate', translate('editor.inspector.blending.interpolate')],
            ]}
            onChange={(blending) =>
              commitPatch(remappableIds, () => ({
                frameBlending: blending === 'none' ? undefined : blending,
              }))
            }
          />
          <SwitchRow
            label={translate('editor.inspector.timeRemap')}
            checked={isRemapped}
            onChange={(enabled) => setTimeRemapEnabled({ itemIds: remappableIds, enabled, fps })}
          />
          {isRemapped === true ? (
            <>
              <NumberRow
                itemIds={remappableIds}
                property="timeRemap"
                label={translate('editor.inspector.sourceTime')}
              />
              <ExtrapolationRow items={remappable} />
            </>
          ) : (
            <NumberRow
              itemIds={remappableIds}
              property="speedRamp"
              label={translate('keyframes.properties.speedRamp')}
            />
          )}
        </>
      )}
    </PropertySection>
  )
}

const EXTRAPOLATIONS = ['hold', 'continue', 'loop', 'pingPong'] as const satisfies readonly Extrapolation[]

/** What shows before the first and after the last key. */
function ExtrapolationRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // 'hold' is written out and not turned into undefined, as the default of frame blending is: a
  // clip without an extrapolation counts as not remapped, so clearing the field would make these
  // rows vanish.
  return (
    <ChoiceRow<Extrapolation>
      label={translate('editor.inspector.extrapolation')}
      value={mixedPropertyValue(items, (item) => item.timeRemapExtrapolation, 'hold')}
      options={EXTRAPOLATIONS.map((value) => [value, translate(`editor.inspector.extrapolations.${value}`)])}
      onChange={(timeRemapExtrapolation) => commitPatch(idsOf(items), () => ({ timeRemapExtrapolation }))}
    />
  )
}

/**
 * The extrapolation field doubles as the mark of a remapped clip, whatever its value.
 */
function isTimeRemapped({ timeRemapExtrapolation }: TimelineItem): boolean {
  return timeRemapExtrapolation !== undefined
}

function percentOf(speed: number | 'mixed'): number | 'mixed' {
  // Rounds to hundredths of a percent: a speed of 1/3 gives 3333 / 100 = 33.33.
  return speed === 'mixed' ? speed : Math.round(speed * 10_000) / 100
}

/** While the page stays free: of thousands of clips, each moves all that come later. */
async function changeSpeed(itemIds: readonly string[], speed: number): Promise<void> {
  // The watch has to begin before the first clip is stretched, and reports after the last.
  const tellCuts = watchCuts(itemIds)
  tellRefusal(await runInTurn('SET_SPEED', () => stretchInTurn(itemIds, speed)))
  tellCuts()
}

/** Each clip keeps its source and takes as long as the speed asks; linked clips go along once. */
function* stretchInTurn(itemIds: readonly string[], speed: number): Generator<void, Outcome> {
  let refusal: Outcome = { ok: true }
  const done = new Set<string>()
  for (const id of itemIds) {
    // Read anew on each turn, since clips stretched before may have moved this one, and item.from
    // must be where it stands now.
    const { items, itemById } = ItemsStore.getState()
    const item = itemById.get(id)
    if (!item || done.has(id)) continue
    // Noted before the stretch, so a linked partner that is selected too gets no turn of its own.
    for (const target of collectLinkedTargets(items, id)) done.add(target.id)
    // Duration times old speed is the source covered, in frames: 100 frames at speed 2 cover 200,
    // which take 400 at 0.5. One frame is the least: 1 frame sped up to 16 gives 0.0625, which
    // would round to 0.
    const length = Math.max(1, Math.round((item.durationInFrames * (item.speed ?? 1)) / speed))
    const outcome = rateStretchItem(id, item.from, length, speed)
    // A refused clip does not stop the rest; of several refusals the last is returned.
    if (!outcome.ok) refusal = outcome
    yield
  }
  return refusal
}
