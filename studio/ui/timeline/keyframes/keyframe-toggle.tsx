/*
 * Provides the button of a property row that adds keys for the given clips at the playhead or
 * removes them. Three exported variants settle which properties, values and labels apply, and all
 * of them end in one inner toggle. That toggle follows the document and playback stores, ignoring
 * frame changes during playback, and draws the state at the resting playhead. A click works the
 * state out again at the live frame before it changes anything. Values that the caller does not
 * supply are evaluated at the playhead, in a context shared by all clips of the same click.
 */
import { isColorProperty } from '@quobrix/agent-core/catalogue/property-keys'
import { Diamond } from 'lucide'
import { useState, useSyncExternalStore } from 'react'
import type { SessionContext } from '@/animation/records'
import { propertyValueAt } from '@/animation/values/property-values'
import { parentOf } from '@/base/known-elements'
import { firstOf } from '@/base/known-entries'
import { tellView } from '@/base/late-views'
import { entryWhere } from '@/base/list-entries'
import { type TextIn, translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import { TIME_LANES } from '@/editing/clips/time-lanes'
import { openEvaluationSession, openExpressionContext } from '@/editing/keys/evaluation-context'
import type { PropertyValue } from '@/editing/records'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverAnchor, PopoverContent } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { ExpressionEditButton } from './expression-button'
import { ExpressionEditor } from './expression-editor'
import {
  addKeysAt,
  type KeyPlace,
  type KeyState,
  keyPlacesAt,
  keyStateAtRest,
  keyStateOf,
  removeKeysAt,
} from './key-places'
import './keyframe-toggle.css'
import { keyframePropertyLabel } from './property-labels'
import { restingFrame } from './resting-playhead'

const KeyIcon = createIcon(Diamond, 'KeyIcon')

interface KeyframeToggleProps {
  itemIds: readonly string[]
  property: string
  /** Read when a key is added; without it the value at the playhead counts. */
  getCurrentValue?(itemId: string): PropertyValue
  disabled?: boolean
}

/** The diamond of a property row: keys the clips at the playhead, or takes their keys there away. */
export function KeyframeToggleButton(props: KeyframeToggleProps) {
  const { itemIds, property, getCurrentValue, disabled } = props
  // The fallback serves both a missing reader and one that returns null or undefined; a value of 0
  // is kept.
  const readValue = ({ itemId }: KeyPlace) => getCurrentValue?.(itemId) ?? valueAtPlayhead(itemId, property)
  const [isEditing, setEditing] = useState(false)
  const [itemId, ...others] = itemIds
  const takesScripts = !TIME_LANES.has(property) && !isColorProperty(property)
  // An expression belongs to one clip, so an empty list and several clips are both ruled out, as
  // are time lanes and colours.
  const canBeScripted = itemId !== undefined && others.length === 0 && takesScripts
  // Built once and used alone or inside the wrapper below. Without an edit handler, Alt and a
  // click act like a plain click.
  const toggle = (
    <KeyToggle
      itemIds={itemIds}
      properties={[property]}
      disabled={disabled}
      readValue={readValue}
      onEditExpression={canBeScripted ? () => setEditing(true) : undefined}
    />
  )
  if (!canBeScripted) return toggle
  // The popover is mounted only while editing, so the editor starts afresh each time. Any request
  // to close it, from the popover or the editor, ends in the same state.
  return (
    <span className="quobrix-scripted-toggle">
      <ExpressionEditButton itemId={itemId} property={property} onOpen={() => setEditing(true)} />
      {toggle}
      {isEditing && (
        <Popover open onOpenChange={setEditing}>
          <PopoverAnchor className="quobrix-expression-anchor" />
          <PopoverContent
            aria-label={keyframePropertyLabel(property)}
            className="quobrix-expression-popover"
            side="left"
            align="start"
          >
            <ExpressionEditor itemId={itemId} property={property} onDone={() => setEditing(false)} />
          </PopoverContent>
        </Popover>
      )}
    </span>
  )
}

/** For a property that holds each value until the next key. */
export function DiscreteKeyframeToggleButton(props: KeyframeToggleProps) {
  const { itemIds, property, getCurrentValue, disabled } = props
  const readValue = ({ itemId }: KeyPlace) => getCurrentValue?.(itemId) ?? valueAtPlayhead(itemId, property)
  // Stepped keys are asked for here, and no expression handler is passed, so Alt has no effect.
  return (
    <KeyToggle
      itemIds={itemIds}
      properties={[property]}
      disabled={disabled}
      isStepped
      readValue={readValue}
    />
  )
}

interface GroupedKeyframeToggleProps {
  itemIds: readonly string[]
  /** Keyed together, each with its own value. */
  entries: readonly { property: string; value: number }[]
  labels: KeyLabels
  disabled?: boolean
}

interface KeyLabels {
  add: string
  remove: string
}

export function GroupedKeyframeToggleButton(props: GroupedKeyframeToggleProps) {
  const { itemIds, entries, labels, disabled } = props
  // The value depends on the property alone, so all keyed clips get the same one.
  const readValue = ({ property }: KeyPlace) =>
    entryWhere(entries, (entry) => entry.property === property).value
  return (
    <KeyToggle
      itemIds={itemIds}
      properties={entries.map(({ property }) => property)}
      disabled={disabled}
      labels={labels}
      readValue={readValue}
    />
  )
}

interface KeyToggleProps {
  itemIds: readonly string[]
  properties: readonly string[]
  disabled?: boolean
  isStepped?: boolean
  labels?: KeyLabels
  /**
   * Handed on to the function that adds keys, so removing keys reads no values.
   */
  readValue(place: KeyPlace): PropertyValue
  /** Alt and a click, where a script can drive the property. */
  onEditExpression?: () => void
}

function KeyToggle(props: KeyToggleProps) {
  const { itemIds, properties, disabled, isStepped = false, labels, readValue, onEditExpression } = props
  // The result goes unused because the texts come from the plain translate function; only a hook
  // can have the component drawn again when they change.
  useTranslate()
  // A function rather than a list, so that places are looked up only when a text really needs
  // them.
  const placesAtRest = () => keyPlacesAt(itemIds, properties, restingFrame())
  // The snapshot is a plain string, so React can compare it by value: a store change that leaves
  // the state as it was draws nothing.
  const state = useSyncExternalStore(followKeyStates, () => keyStateAtRest(itemIds, properties))
  const isBlocked = state === 'in-transition' || state === 'outside'
  // The drawn state may be old during playback, so the places are found again at the current
  // frame. If that frame turns out to be blocked or outside, neither branch applies and nothing
  // changes.
  const toggle = ({ altKey }: { altKey: boolean }) => {
    // Checked first, so that Alt and a click never touch the keys.
    if (altKey && onEditExpression) return onEditExpression()
    const places = keyPlacesAt(itemIds, properties, PlaybackStore.getState().currentFrame)
    const now = keyStateOf(places)
    if (now === 'keyed') removeKeysAt(places)
    else if (now === 'animated' || now === 'plain') addKeysAt(places, readValue, isStepped)
  }
  /** The text names the frame: it is written when the pointer comes, not while the playhead moves. */
  const describe = ({ currentTarget }: { currentTarget: HTMLElement }) => {
    const hint = onEditExpression && translate('timeline.keyframeEditor.expression.altClickHint')
    const text = describeState(state, placesAtRest, labels)
    // Written to the wrapper's dataset directly, without a render. React leaves it alone as long
    // as its own value for the attribute stays the same.
    parentOf(currentTarget).dataset.tooltip = hint ? `${text} · ${hint}` : text
  }
  // A disabled button cannot be focused and takes no clicks, so the reason for a block is written
  // on the wrapper while rendering instead of waiting for the pointer.
  return (
    <span
      className="quobrix-key-toggle"
      data-state={state}
      data-tooltip={isBlocked ? describeState(state, placesAtRest) : ''}
    >
      <button
        type="button"
        aria-label={
          labels
            ? nameState(state, labels)
            : `${nameState(state)}: ${keyframePropertyLabel(firstOf(properties))}`
        }
        disabled={disabled || isBlocked}
        onClick={toggle}
        onPointerEnter={describe}
        onFocus={describe}
      >
        <KeyIcon size={12} strokeWidth={2.25} />
      </button>
    </span>
  )
}

/**
 * Kept outside the component so that its identity is stable; a new function in each render would
 * make React subscribe again each time.
 */
function followKeyStates(draw: () => void): () => void {
  const tell = () => tellView(draw)
  const releases = [
    ItemsStore.subscribe(tell),
    KeyframesStore.subscribe(tell),
    TransitionsStore.subscribe(tell),
    PlaybackStore.subscribe(({ isPlaying }) => {
      // The playhead changes all the time during playback and would redraw each button. Pausing is
      // itself a change of this store, so the state catches up then.
      if (!isPlaying) tell()
    }),
  ]
  return () => {
    for (const release of releases) release()
  }
}

/**
 * Names no frame, so the accessible name changes with the state and not with the playhead. Own
 * labels replace only the texts for adding and removing, not the reasons for a block.
 */
function nameState(state: KeyState, labels?: KeyLabels): string {
  const key = (name: TextIn<'timeline.keyframeEditor'>) => translate(`timeline.keyframeEditor.${name}`)
  if (state === 'in-transition') return key('keyframesBlockedTransition')
  if (state === 'outside') return key('playheadOutsideClipBounds')
  return state === 'keyed' ? (labels?.remove ?? key('removeKeyframe')) : (labels?.add ?? key('addKeyframe'))
}

function describeState(state: KeyState, placesOf: () => readonly KeyPlace[], labels?: KeyLabels): string {
  const key = (name: TextIn<'timeline.keyframeEditor'>, values?: Record<string, number>) =>
    translate(`timeline.keyframeEditor.${name}`, values)
  // Answered before the places are looked up, as this text needs neither a frame nor a range.
  if (state === 'outside') return key('playheadIsOutsideClipBounds')
  const places = placesOf()
  // The clips may stand at different frames of their own; the first one speaks for all, and 0
  // stands in when there is no place.
  const frame = places[0]?.frame ?? 0
  // Takes the first range found and skips places that have none.
  const [blocked] = places.flatMap(({ blockedRange }) => blockedRange ?? [])
  // The end of a range is exclusive, so the text gives the last blocked frame: a range of 90 to
  // 110 reads as 90 to 109.
  if (blocked) return key('blockedRange', { start: blocked.start, end: blocked.end - 1 })
  if (state === 'keyed') return labels?.remove ?? key('removeKeyframeAtFrame', { frame })
  return labels?.add ?? key('addKeyframeAtFrame', { frame })
}

function valueAtPlayhead(itemId: string, property: string): PropertyValue {
  // A property without a value at this moment is keyed as 0.
  return (propertyValueAt(itemId, property, momentAtPlayhead()) ?? 0) as PropertyValue
}

/**
 * Holds the shared context between calls, and only until the running task has finished.
 */
let moment: SessionContext | undefined

/** One for all clips that are keyed in the same go. */
function momentAtPlayhead(): SessionContext {
  if (moment) return moment
  // The microtask runs once the current code is done. All clips of one click therefore share a
  // session, while the next click sees the document and the playhead as they are by then.
  queueMicrotask(() => {
    moment = undefined
  })
  const { currentFrame } = PlaybackStore.getState()
  moment = { ...openExpressionContext(currentFrame), session: openEvaluationSession() }
  return moment
}
