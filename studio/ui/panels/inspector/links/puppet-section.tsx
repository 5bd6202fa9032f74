/*
 * Gives a layer a puppet mesh and edits the pins that bend it. Without a puppet, the button reads
 * a mesh off the layer's picture, stores it with no pins and then opens puppet editing; with one,
 * the button just toggles that editing. Pin positions are read as live values, previewed while a
 * field changes and committed as a pair of properties. The selected pin lives in
 * `CanvasEditingStore`, shared with the preview.
 */
import { useEffect, useRef, useState } from 'react'
import { capturePuppetMesh } from '@/animation/puppet/puppet-mesh'
import type { Point } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { HistoryStore } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { Puppet, PuppetMesh, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { removeOrphanedKeys } from '@/editing/keys/orphaned-keys'
import { previewPuppetPin } from '@/render/preview/puppet-pin-preview'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button, IconButton } from '@/ui/kit/button'
import { NumberField } from '@/ui/kit/number-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { GroupedKeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { useLiveValues } from '../live-values'
import { cancelPreview, commitProperties } from '../property-edits'
import { PropertyRow, PropertySection, RemoveIcon } from '../property-rows'
import './puppet-section.css'

type Bendable = TimelineItem & { puppet?: Puppet }

const log = createLogger('PuppetSection')

/** The pins that bend a layer. */
export function PuppetSection({ item }: { item: Bendable }) {
  const translateNow = useTranslate()
  const { puppet } = item
  const isEditing = useStore(
    CanvasEditingStore,
    ({ editing }) => editing?.kind === 'puppet' && editing.itemId === item.id,
  )
  // Reading takes time, and the layer may be gone when the mesh arrives. The store is therefore
  // asked whether the puppet was really kept before editing starts.
  const { isReading, read } = usePuppetMesh(item.id, (mesh) => {
    updateItem(item.id, { puppet: { mesh, pins: [] } })
    const isStored = ItemsStore.getState().itemById.get(item.id)?.puppet !== undefined
    if (isStored) CanvasEditingStore.getState().startEditing({ kind: 'puppet', itemId: item.id })
  })
  const { startEditing, stopEditing } = CanvasEditingStore.getState()
  return (
    <PropertySection title={translateNow('editor.puppet.title')} defaultOpen={puppet !== undefined}>
      {puppet ? (
        <Button
          variant="secondary"
          size="xs"
          aria-pressed={isEditing}
          onClick={() => (isEditing ? stopEditing() : startEditing({ kind: 'puppet', itemId: item.id }))}
        >
          {translateNow('editor.puppet.add')}
        </Button>
      ) : (
        <Button variant="secondary" size="xs" disabled={isReading} onClick={read}>
          {translateNow(isReading ? 'editor.puppet.reading' : 'editor.puppet.add')}
        </Button>
      )}
      {puppet?.pins.map((pin, at) => (
        <PinRow key={pin.id} item={item} puppet={puppet} pinId={pin.id} number={at + 1} />
      ))}
    </PropertySection>
  )
}

interface PinRowProps {
  item: Bendable
  puppet: Puppet
  pinId: string
  number: number
}

/**
 * Positions are held as fractions and shown as percentages with one decimal: 0.12345 becomes
 * Math.round(123.45) / 10 = 12.3, and committing 12.3 stores 0.123.
 */
function PinRow({ item, puppet, pinId, number }: PinRowProps) {
  const translateNow = useTranslate()
  const itemIds = [item.id]
  // These names address the pin's two values in live reading, keying and committing alike, so they
  // must keep the same form in all of them.
  const properties = [`puppetPin:${pinId}:x`, `puppetPin:${pinId}:y`] as const
  const places = [
    Number(useLiveValues(itemIds, properties[0])[0] ?? 0),
    Number(useLiveValues(itemIds, properties[1])[0] ?? 0),
  ]
  const isSelected = useStore(CanvasEditingStore, (state) => state.selectedPinId === pinId)
  const { selectPin } = CanvasEditingStore.getState()
  const name = translateNow('preview.puppet.pin', { number })
  const entries = properties.map((property, at) => ({ property, value: places[at]! }))
  // Replaces one axis and keeps the other at its live value. From 0.25 and 0.5, entering 60 for
  // axis 1 gives x 0.25 and y 0.6.
  const placeWith = (axis: number, percent: number) => {
    const [x, y] = places.with(axis, percent / 100) as [number, number]
    return { x, y }
  }
  // Writes both axes in one commit, so that a position is not stored by halves.
  const place = ({ x, y }: Point) => {
    const { keyframes } = KeyframesStore.getState()
    commitProperties(itemIds, () => ({ [properties[0]]: x, [properties[1]]: y }))
    // An unchanged reference means that the commit wrote no key, and the user is told so. The test
    // relies on the keyframes store replacing this object whenever a key changes.
    if (KeyframesStore.getState().keyframes === keyframes) notices.error(translate('editor.puppet.cannotKey'))
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its fields select the pin for the keyboard.
    <div
      className="quobrix-puppet-pin"
      data-selected={isSelected || undefined}
      onPointerDownCapture={() => selectPin(pinId)}
      onFocus={() => selectPin(pinId)}
    >
      <PropertyRow
        label={name}
        property={properties.join(' ')}
        headerAction={
          <GroupedKeyframeToggleButton
            itemIds={itemIds}
            entries={entries}
            labels={{
              add: translateNow('editor.inspector.keyPair', { label: name }),
              remove: translateNow('editor.inspector.unkeyPair', { label: name }),
            }}
          />
        }
      >
        {(['X', 'Y'] as const).map((mark, axis) => (
          <NumberField
            key={mark}
            label={`${name} ${mark}`}
            mark={mark}
            value={Math.round(places[axis]! * 1000) / 10}
            step={0.5}
            onLiveChange={(percent) => previewPuppetPin(item.id, pinId, placeWith(axis, percent))}
            onCommit={(percent) => place(placeWith(axis, percent))}
            onCancel={() => cancelPreview(itemIds)}
          />
        ))}
        <IconButton
          label={translateNow('editor.puppet.removePin', { name })}
          icon={RemoveIcon}
          onClick={() => removePin(item, puppet, pinId)}
        />
      </PropertyRow>
    </div>
  )
}

/**
 * Taking away the last pin removes the whole puppet with its mesh, so the section goes back to
 * offering a new read.
 */
function removePin({ id }: TimelineItem, puppet: Puppet, pinId: string): void {
  const pins = puppet.pins.filter((pin) => pin.id !== pinId)
  // The group joins both changes into one history entry. The pin has to go first, because its keys
  // become orphans only then.
  HistoryStore.getState().group({ type: 'UPDATE_ITEM' }, () => {
    updateItem(id, { puppet: pins.length > 0 ? { ...puppet, pins } : undefined })
    removeOrphanedKeys(id)
  })
  // A selection that names the removed pin is cleared; a selection of another pin is left alone.
  const { selectedPinId, selectPin } = CanvasEditingStore.getState()
  if (selectedPinId === pinId) selectPin(null)
}

/** Reads what there is to bend off the layer's picture; a new read ends the one before. */
function usePuppetMesh(itemId: string, use: (mesh: PuppetMesh) => void) {
  const [isReading, setReading] = useState(false)
  const running = useRef<AbortController | null>(null)
  // Aborts a running read when the section unmounts, so that its result is not stored afterwards.
  useEffect(() => () => running.current?.abort(), [])
  const read = async () => {
    // `own` belongs to this run, while `running` points at the latest one. Comparing the two later
    // tells a run whether it has been replaced.
    running.current?.abort()
    const own = new AbortController()
    running.current = own
    setReading(true)
    const density = 'medium'
    try {
      const item = ItemsStore.getState().itemById.get(itemId)
      if (!item) return
      const { currentFrame } = PlaybackStore.getState()
      // Holds the frame within the clip, whose last frame is one before its end. For a clip from
      // 100 that lasts 50 frames, a playhead at 200 gives 149 and one at 20 gives 100.
      const frame = Math.min(item.from + item.durationInFrames - 1, Math.max(item.from, currentFrame))
      // Imported on demand, so the module is not loaded until a mesh is first read.
      const { renderLayerAlone } = await import('@/render/layers/layer-alone')
      const canvas = openTimelineCanvas()
      const mesh = await capturePuppetMesh(item, frame, density, canvas, own.signal, renderLayerAlone)
      // An aborted run may still return a mesh; using it would store the result of a read that was
      // replaced or left behind. Without an abort, a missing mesh means that there was nothing to
      // bend.
      if (own.signal.aborted) return
      if (mesh) use(mesh)
      else notices.error(translate('editor.puppet.nothingToBend'))
    } catch (error) {
      // An abort can also surface as an error, which deserves neither a log entry nor a notice.
      if (own.signal.aborted) return
      log.warn('Reading a puppet mesh failed', { itemId, density, error })
      notices.error(translate('editor.puppet.readFailed'))
    } finally {
      // A replaced run must leave the flag alone, since the newer one is still reading and the
      // button has to stay disabled.
      if (running.current === own) setReading(false)
    }
  }
  return { isReading, read }
}
