/*
 * Lists what a marker sets off and offers a form that adds to it. The kind chosen in the form
 * drives the rest: it filters the timeline's items down to the layers it can act on, and decides
 * which extra fields are shown and which extra values go into the trigger. The draft lives in
 * component state until the button passes it to attachMarkerTrigger, while the list is drawn from
 * the marker that comes in as a prop.
 */
import { X } from 'lucide'
import { useState } from 'react'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { attachMarkerTrigger, removeMarkerTrigger } from '@/document/core/marker-commands'
import type { CaptionEmphasis, Marker, MarkerTrigger, TimelineItem } from '@/document/records'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CompactInput } from '@/ui/kit/input'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { NumberFieldRow, PropertyRow, PropertySection } from '@/ui/panels/inspector/property-rows'
import { describeMarkerTrigger } from './marker-text'

type TriggerKind = MarkerTrigger['kind']

const RemoveIcon = createIcon(X, 'RemoveIcon')

/** The layers on which each kind can act. */
const ACTS_ON: Record<TriggerKind, (item: TimelineItem) => boolean> = {
  // The order of these keys is the order of the choices in the form. Typed as a Record over the
  // kinds, the table does not compile when a kind has no rule.
  beat: ({ type }) => type === 'graphic',
  zoom: ({ type }) => type !== 'audio',
  emphasis: ({ type }) => type === 'subtitle',
  cut: ({ type }) => type !== 'audio' && type !== 'subtitle',
  accent: ({ type }) => type === 'audio',
}
/**
 * The accent in this list is a tier of emphasis, distinct from the trigger kind of the same name.
 */
const TIERS: readonly CaptionEmphasis[] = ['primary', 'secondary', 'accent']

/** What the marker sets off, with the form that adds more. */
export function TriggerList({ marker }: { marker: Marker }) {
  const translate = useTranslate()
  // Used for the texts alone: a trigger whose layer is gone is still listed, with the text for a
  // missing layer, and can be removed.
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // The id also serves as the form's key, so another marker begins with a fresh draft.
  const { id, triggers = [] } = marker
  return (
    <PropertySection title={translate('timeline.markers.triggers')} defaultOpen>
      {triggers.length === 0 && (
        <p className="quobrix-markers-hint">{translate('timeline.markers.noTriggers')}</p>
      )}
      {triggers.map((trigger) => (
        <div key={trigger.id} className="quobrix-marker-trigger" data-marker-trigger={trigger.kind}>
          <span data-tooltip="">{describeMarkerTrigger(trigger, itemById, translate)}</span>
          <IconButton
            icon={RemoveIcon}
            label={translate('timeline.markers.removeTrigger')}
            onClick={() => removeMarkerTrigger(id, trigger.id)}
          />
        </div>
      ))}
      <TriggerForm key={id} markerId={id} />
    </PropertySection>
  )
}

/**
 * Keeps a draft for each kind's fields side by side, so that switching the kind and back loses
 * nothing. Adding leaves the draft as it stands.
 */
function TriggerForm({ markerId }: { markerId: string }) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const [kind, setKind] = useState<TriggerKind>('zoom')
  const [chosenId, setChosenId] = useState<string>()
  // Percent, as in the field; divided by 100 when the trigger is added, so 120 becomes 1.2.
  const [scale, setScale] = useState(120)
  // Seconds within the scene of the chosen layer, not on the timeline.
  const [sceneTime, setSceneTime] = useState(0)
  const [beat, setBeat] = useState('')
  const [emphasis, setEmphasis] = useState<CaptionEmphasis>('primary')
  const layers = items.filter(ACTS_ON[kind])
  // The chosen layer may not suit the kind. After a change from zoom to emphasis, a chosen image
  // fails the filter and the first subtitle stands in; chosenId is kept, so changing back finds
  // the image again. Where no layer suits, this is undefined and the button is disabled.
  const layer = layers.find((item) => item.id === chosenId) ?? layers[0]

  // For a beat, the scene time becomes a frame at the scene's own rate and is held between 0 and
  // the last frame: in a scene of 90 frames, a time that comes to frame 150 is stored as 89. A
  // blank beat name is left out altogether.
  const add = () => {
    // Also narrows the type, so that the layer can be read below without further checks.
    if (!layer) return
    // Spreading false adds nothing, so only the chosen kind's values are sent: a beat name typed
    // earlier does not end up on a zoom.
    attachMarkerTrigger(markerId, {
      kind,
      itemId: layer.id,
      ...(kind === 'zoom' && { scale: scale / 100 }),
      ...(kind === 'emphasis' && { emphasis }),
      ...(kind === 'beat' &&
        layer.type === 'graphic' && {
          sceneFrame: Math.min(
            layer.scene.durationFrames - 1,
            Math.max(0, secondsToFrames(sceneTime, layer.scene.fps)),
          ),
          ...(beat.trim() && { beat: beat.trim() }),
        }),
    })
  }
  return (
    <>
      <PropertyRow label={translate('timeline.markers.does')}>
        <CompactChoice<TriggerKind>
          aria-label={translate('timeline.markers.does')}
          value={kind}
          options={(Object.keys(ACTS_ON) as TriggerKind[]).map((value) => [
            value,
            translate(`timeline.markers.kind.${value}`),
          ])}
          onChange={setKind}
        />
      </PropertyRow>
      {layer ? (
        <PropertyRow label={translate('timeline.markers.layer')}>
          <CompactChoice
            aria-label={translate('timeline.markers.layer')}
            value={layer.id}
            options={layers.map((item) => [item.id, item.label])}
            onChange={setChosenId}
          />
        </PropertyRow>
      ) : (
        <p className="quobrix-markers-hint">{translate('timeline.markers.noLayers')}</p>
      )}
      {kind === 'zoom' && (
        <NumberFieldRow
          label={translate('timeline.markers.scale')}
          unit="%"
          value={scale}
          min={10}
          max={1000}
          onLiveChange={setScale}
          onCommit={setScale}
        />
      )}
      {kind === 'beat' && (
        <>
          <NumberFieldRow
            label={translate('timeline.markers.sceneTime')}
            unit={translate('timeline.markers.seconds')}
            value={sceneTime}
            min={0}
            step={0.1}
            onLiveChange={setSceneTime}
            onCommit={setSceneTime}
          />
          <PropertyRow label={translate('timeline.markers.beatName')}>
            <CompactInput
              aria-label={translate('timeline.markers.beatName')}
              placeholder={translate('timeline.markers.beatPlaceholder')}
              maxLength={120}
              value={beat}
              onChange={({ target }) => setBeat(target.value)}
            />
          </PropertyRow>
        </>
      )}
      {kind === 'emphasis' && (
        <PropertyRow label={translate('timeline.markers.tierLabel')}>
          <CompactChoice<CaptionEmphasis>
            aria-label={translate('timeline.markers.tierLabel')}
            value={emphasis}
            options={TIERS.map((value) => [value, translate(`timeline.markers.tier.${value}`)])}
            onChange={setEmphasis}
          />
        </PropertyRow>
      )}
      <Button variant="secondary" size="xs" disabled={!layer} onClick={add}>
        {translate('timeline.markers.addTrigger')}
      </Button>
    </>
  )
}
