import { type CSSProperties, type PointerEvent, useLayoutEffect, useRef } from 'react'
import { useStore } from '@/base/use-store'
import type { TimelineItem } from '@/document/records'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { MotionBand } from './bake-band'
import type { DopesheetGroup } from './dopesheet-groups'
import { attachDopesheetLayout, layoutDopesheetElements } from './dopesheet-layout'
import './dopesheet.css'
import { KeyframeEditorStore } from './editor-store'
import { startKeyDrag } from './key-drag'
import { startKeyMarquee } from './key-marquee'
import type { KeyRow, RowKey } from './key-rows'
import type { ProceduralBand } from './procedural-bands'
import { PropertyCell } from './property-cell'
import { keyframePropertyLabel } from './property-labels'
import { keyValueText } from './value-text'

interface DopesheetProps {
  item: TimelineItem
  groups: readonly DopesheetGroup[]
  bands: ReadonlyMap<string, ProceduralBand>
}

/** Each property a row of keys on the clip's time. What moves keys writes styles, not React. */
export function Dopesheet({ item, groups, bands }: DopesheetProps) {
  const sheet = useRef<HTMLDivElement>(null)
  const marquee = useRef<HTMLDivElement>(null)
  const expandedGroups = useStore(KeyframeEditorStore, (state) => state.expandedGroups)
  useLayoutEffect(() => attachDopesheetLayout(sheet.current!), [])
  useLayoutEffect(() => layoutDopesheetElements(sheet.current!))

  const pressEmptyPlace = (event: PointerEvent<HTMLElement>) => {
    if ((event.target as Element).closest('[data-keyframe-lanes]')) startKeyMarquee(event, marquee.current!)
  }
  return (
    <div className="quobrix-dopesheet" ref={sheet} onPointerDown={pressEmptyPlace}>
      {groups.map((group) => {
        const isExpanded = expandedGroups[group.id] ?? true
        return (
          <section key={group.id} aria-label={group.label}>
            <GroupRow group={group} isExpanded={isExpanded} />
            {isExpanded &&
              group.rows.map((row) => (
                <PropertyLaneRow key={row.property} item={item} row={row} band={bands.get(row.property)} />
              ))}
          </section>
        )
      })}
      <div className="quobrix-marquee" ref={marquee} />
    </div>
  )
}

/** The group's keys together: those of one frame are moved as one. */
function GroupRow({ group, isExpanded }: { group: DopesheetGroup; isExpanded: boolean }) {
  const selectedIds = useStore(KeyframeEditorStore, (state) => state.selectedIds)
  return (
    <div className="quobrix-dopesheet-row" data-group="">
      <GroupHeading group={group} isExpanded={isExpanded} />
      <div data-keyframe-lanes="">
        {group.frameGroups.map(({ frame, keyframes }) => {
          const ids = keyframes.map(({ keyframe }) => keyframe.id)
          return (
            <button
              key={frame}
              type="button"
              tabIndex={-1}
              className="quobrix-key"
              data-shape="group"
              data-selected={ids.every((id) => selectedIds.has(id)) || undefined}
              // It goes with the first of its keys.
              data-dopesheet-frame={frame}
              data-motion-group-keyframe-id={ids[0]}
              aria-label={`${group.label}, ${frame}`}
              onPointerDown={(event) => startKeyDrag(event, ids)}
            />
          )
        })}
      </div>
    </div>
  )
}

export function GroupHeading({ group, isExpanded }: { group: DopesheetGroup; isExpanded: boolean }) {
  return (
    <button
      type="button"
      className="quobrix-keyframe-group"
      aria-expanded={isExpanded}
      onClick={() => KeyframeEditorStore.getState().setExpanded([group.id], !isExpanded)}
    >
      <ChevronRightIcon size={12} />
      {group.label}
    </button>
  )
}

function PropertyLaneRow({ item, row, band }: { item: TimelineItem; row: KeyRow; band?: ProceduralBand }) {
  const { property, keys } = row
  return (
    <div className="quobrix-dopesheet-row">
      <PropertyCell item={item} row={row} />
      <div data-keyframe-lanes="">
        {band && <MotionBand item={item} band={band} />}
        {keys.slice(1).map((key, at) => (
          <Connector key={key.id} itemId={item.id} from={keys[at]!} to={key} />
        ))}
        {keys.map((key) => (
          <KeyButton key={key.id} itemId={item.id} property={property} keyframe={key} />
        ))}
      </div>
    </div>
  )
}

function Connector({ itemId, from, to }: { itemId: string; from: RowKey; to: RowKey }) {
  return (
    <div
      className="quobrix-key-connector"
      data-testid="keyframe-connector"
      data-held={from.easing === 'hold' || undefined}
      data-motion-item-id={itemId}
      data-motion-connector-from-keyframe-id={from.id}
      data-motion-connector-to-keyframe-id={to.id}
      data-dopesheet-from-frame={from.frame}
      data-dopesheet-to-frame={to.frame}
      data-dopesheet-responsive-inset={7}
    />
  )
}

function KeyButton({ itemId, property, keyframe }: { itemId: string; property: string; keyframe: RowKey }) {
  const translate = useTranslate()
  const { id, frame, value, discreteValue, easing, roving } = keyframe
  const isSelected = useStore(KeyframeEditorStore, (state) => state.selectedIds.has(id))
  const isLocked = useStore(KeyframeEditorStore, (state) => state.lockedProperties.has(property))
  const title = translate(`timeline.keyframeEditor.${isLocked ? 'lockedKey' : 'key'}`, {
    label: keyframePropertyLabel(property),
    frame: Math.round(frame),
    value: keyValueText(property, keyframe),
  })
  return (
    <button
      type="button"
      tabIndex={-1}
      className="quobrix-key"
      data-testid={`row-keyframe-${property}-${id}`}
      data-motion-item-id={itemId}
      data-motion-keyframe-id={id}
      data-dopesheet-frame={frame}
      data-shape={roving ? 'roving' : easing === 'hold' ? 'held' : 'key'}
      data-selected={isSelected || undefined}
      style={typeof value === 'string' ? ({ '--key-fill': value } as CSSProperties) : undefined}
      aria-label={title}
      aria-pressed={isSelected}
      data-tooltip={title}
      disabled={isLocked}
      onPointerDown={(event) => {
        KeyframeEditorStore.setState({ activeProperty: property })
        startKeyDrag(event, [id])
      }}
    >
      {discreteValue !== undefined && <span>{String(discreteValue)}</span>}
    </button>
  )
}
