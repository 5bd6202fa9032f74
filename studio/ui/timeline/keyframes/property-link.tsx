/*
 * Renders the button that links one keyed property to another by a drag, or ends an existing link
 * by a click. A press marks the rows that could be the source, the pick whip asks linkSourceAt
 * what lies under the pointer, and the drop goes through linkProperties, which refuses cycles
 * before it stores the link. Rows are known by their data attributes alone. Marking and
 * hit-testing both use placeOf and canFollow, so the two agree on what can be followed.
 */
import type { PointerEvent } from 'react'
import { findLinkCycle } from '@/animation/drivers/dependencies'
import { sameValueShape } from '@/animation/properties/animatable-properties'
import { dataOf } from '@/base/known-elements'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { removeDirectPropertyLink, setDirectPropertyLink } from '@/editing/keys/property-drivers'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { PickWhipLine, type PickWhipTarget, usePickWhipDrag } from './pick-whip'
import { keyframePropertyLabel } from './property-labels'

export const SpiralIcon = createIcon(
  [
    [
      'path',
      {
        d: 'M12 12A2 2 0 0 1 16 12A4 4 0 0 1 8 12A6 6 0 0 1 20 12A8 8 0 0 1 4 12',
      },
    ],
  ],
  'SpiralIcon',
  { tint: false },
)

interface PropertyPlace {
  itemId: string
  property: string
}

const ELIGIBLE = 'data-expression-link-eligible'

/** Dragged to another row, the property follows that one; a click ends it. */
export function PropertyLinkButton({ itemId, property }: PropertyPlace) {
  const text = useTranslate()
  const { drag, begin } = useExpressionLinkPickWhip()
  // A link is kept with the clip whose property follows, so it is looked up by its target; a clip
  // without keyframes or links gives undefined, and the button then offers to link.
  const link = useStore(KeyframesStore, (state) =>
    state.keyframesByItemId.get(itemId)?.propertyLinks?.find((entry) => entry.targetProperty === property),
  )
  const label = link
    ? text('timeline.keyframeEditor.unlinkProperty', { label: linkSourceName(link) })
    : text('timeline.keyframeEditor.linkProperty')
  return (
    <>
      <button
        type="button"
        aria-label={label}
        aria-pressed={link !== undefined}
        data-tooltip={label}
        onPointerDown={(event) => begin(event, { itemId, property })}
        onClick={() => link && removeDirectPropertyLink(itemId, property)}
      >
        <SpiralIcon size={12} />
      </button>
      <PickWhipLine drag={drag} />
    </>
  )
}

function useExpressionLinkPickWhip() {
  const whip = usePickWhipDrag<PropertyPlace, PropertyPlace>({
    hoverAttribute: 'data-expression-link-hover',
    rejectionHoverAttribute: 'data-expression-link-rejected',
    resolveTarget: linkSourceAt,
    onCommit: linkProperties,
    onReject: (_origin, message) => notices.error(message),
  })
  const begin = (press: PointerEvent<HTMLElement>, origin: PropertyPlace) => {
    // Gathered once at the press, so that the release clears the marks from just the rows that got
    // them.
    const rows = [...document.querySelectorAll<HTMLElement>('[data-link-property]')]
    for (const row of rows) row.toggleAttribute(ELIGIBLE, canFollow(origin, placeOf(row)))
    // On the window, because the pointer may be let go anywhere, not just over the button.
    window.addEventListener(
      'pointerup',
      () => {
        for (const row of rows) row.removeAttribute(ELIGIBLE)
      },
      { once: true },
    )
    whip.begin(press, origin)
  }
  return { drag: whip.drag, begin }
}

function linkSourceAt(x: number, y: number, origin: PropertyPlace): PickWhipTarget<PropertyPlace> | null {
  // Takes viewport coordinates; outside the viewport there is no element. The search climbs from
  // whatever is hit, such as a label, to the row around it.
  const element = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-link-property]')
  const target = element && placeOf(element)
  return element && target && canFollow(origin, target) ? { element, target } : null
}

function linkProperties(origin: PropertyPlace, source: PropertyPlace): void {
  const { keyframes } = KeyframesStore.getState()
  // Eligibility looks at single pairs, so chains are checked here, at the drop and with the newest
  // keyframes: where x already follows y, making y follow x is refused.
  if (findLinkCycle(origin.itemId, origin.property, source.itemId, source.property, keyframes)) {
    notices.error(translate('editor.compose.propertyLinkCycle'))
    return
  }
  setDirectPropertyLink(origin.itemId, {
    type: 'link',
    targetProperty: origin.property,
    sourceItemId: source.itemId,
    sourceProperty: source.property,
    enabled: true,
    timeOffsetFrames: 0,
  })
}

function placeOf(element: HTMLElement): PropertyPlace {
  return { itemId: dataOf(element, 'linkItemId'), property: dataOf(element, 'linkProperty') }
}

function canFollow(origin: PropertyPlace, source: PropertyPlace): boolean {
  // Both parts must match: x of one clip may follow x of another, but not itself.
  const isSame = origin.itemId === source.itemId && origin.property === source.property
  return !isSame && sameValueShape(origin.property, source.property)
}

function linkSourceName({ sourceItemId, sourceProperty }: { sourceItemId: string; sourceProperty: string }) {
  // A clip that is gone or has no label is named by its id.
  const layer = ItemsStore.getState().itemById.get(sourceItemId)?.label ?? sourceItemId
  return `${layer} · ${keyframePropertyLabel(sourceProperty)}`
}
