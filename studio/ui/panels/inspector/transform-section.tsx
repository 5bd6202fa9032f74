/*
 * Lays out the controls for position, size, scale, rotation, opacity and blending, with buttons
 * that space layers evenly. Plain rows hand the ids and a property name to shared fields; size
 * adds a function that works out the other side of each clip from its live values. Blending and
 * distributing may suit just part of the selection, so their rows filter the clips first and
 * vanish when too few remain.
 */
import { BLEND_MODES } from '@quobrix/agent-core/catalogue/paint-blend-modes'
import { AlignHorizontalSpaceBetween, AlignVerticalSpaceBetween } from 'lucide'
import { PlaybackStore } from '@/document/core/playback-store'
import type { BlendMode, TimelineItem } from '@/document/records'
import { FEWEST_DISTRIBUTED } from '@/ui/canvas/distribute-evenly'
import { distributeLayers } from '@/ui/canvas/layer-drags'
import { isBoxed, moveBlockOf } from '@/ui/canvas/shown-items'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ArrangeRow } from './arrange-row'
import { ChoiceRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { isRatioKept } from './layout-section'
import { liveValueOf } from './live-values'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch, type PropertyChanges } from './property-edits'
import { NumberRow, PairRow, SliderRow } from './property-fields'
import { PropertyRow, PropertySection } from './property-rows'

const AcrossIcon = createIcon(AlignHorizontalSpaceBetween, 'DistributeAcrossIcon')

const DownIcon = createIcon(AlignVerticalSpaceBetween, 'DistributeDownIcon')

/** Where the layers stand, and how they lie over what is below. */
export function TransformSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  return (
    <PropertySection title={translate('keyframes.groups.transform')}>
      <PairRow
        itemIds={itemIds}
        label={translate('editor.inspector.position')}
        properties={['x', 'y']}
        marks={['X', 'Y']}
        liveTyping
      />
      <PairRow
        itemIds={itemIds}
        label={translate('editor.inspector.size')}
        properties={['width', 'height']}
        marks={[translate('editor.inspector.widthMark'), translate('editor.inspector.heightMark')]}
        changesOf={resizeInProportion}
      />
      <DistributeRow items={items} />
      <ArrangeRow items={items} />
      <NumberRow itemIds={itemIds} property="layerScale" label={translate('editor.inspector.scale')} />
      <NumberRow itemIds={itemIds} property="rotation" label={translate('keyframes.properties.rotation')} />
      <SliderRow itemIds={itemIds} property="opacity" label={translate('keyframes.properties.opacity')} />
      <BlendModeRow items={items} />
    </PropertySection>
  )
}

function BlendModeRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // Controllers are left out of the shown value and of the patch alike, and a selection of nothing
  // else has no row.
  const blended = items.filter(({ type }) => type !== 'controller')
  if (blended.length === 0) return null
  // 'normal' is written as undefined, which reads the same as a clip that never had a mode.
  return (
    <ChoiceRow<BlendMode>
      label={translate('editor.inspector.blend')}
      value={mixedPropertyValue(blended, (item) => item.blendMode, 'normal')}
      options={BLEND_MODES.map((mode) => [mode, translate(`editor.blendModes.${mode}`)])}
      onChange={(blendMode) =>
        commitPatch(idsOf(blended), () => ({ blendMode: blendMode === 'normal' ? undefined : blendMode }))
      }
    />
  )
}

/**
 * Returns a function to be run for each clip, so a clip with a kept ratio follows its own: width
 * 300 turns 200 × 100 into 300 × 150, but 400 × 400 into 300 × 300.
 */
function resizeInProportion(property: string, value: number): PropertyChanges {
  const other = property === 'width' ? 'height' : 'width'
  return (item) => {
    // Both sides are read before the patch is built, as the ratio needs the old size. A missing
    // value becomes NaN, and neither NaN nor 0 is above 0; then just the edited side is set, and
    // nothing is divided by 0.
    const before = Number(liveValueOf(item.id, property))
    const otherBefore = Number(liveValueOf(item.id, other))
    return {
      [property]: value,
      ...(isRatioKept(item) && before > 0 && { [other]: (otherBefore * value) / before }),
    }
  }
}

/** Several layers with equal gaps between them. */
function DistributeRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const boxes = items.filter(isBoxed)
  // The count takes in all boxed layers, also those the click leaves out because moveBlockOf
  // reports something for them.
  if (boxes.length < FEWEST_DISTRIBUTED) return null
  // The frame is read at the click, so the row need not render again as playback moves on.
  const distribute = (axis: 'x' | 'y') =>
    distributeLayers(
      boxes.filter((item) => !moveBlockOf(item)),
      axis,
      PlaybackStore.getState().currentFrame,
    )
  // The const assertion keeps each axis as 'x' or 'y'; as a plain string it would not fit
  // distribute.
  const buttons = [
    {
      axis: 'x',
      name: translate('editor.inspector.distributeAcross'),
      icon: AcrossIcon,
    },
    {
      axis: 'y',
      name: translate('editor.inspector.distributeDown'),
      icon: DownIcon,
    },
  ] as const
  return (
    <PropertyRow label={translate('editor.inspector.distribute')}>
      {buttons.map(({ axis, name, icon: Icon }) => (
        <IconButton
          icon={Icon}
          key={axis}
          variant="secondary"
          label={name}
          onClick={() => distribute(axis)}
        />
      ))}
    </PropertyRow>
  )
}
