/*
 * Lets a compound clip put its own strings into chosen properties of the items inside the
 * composition it plays. One table, keyed by property, says which item type takes a property, which
 * kind of control edits it and how a value is written. Applying values, naming a control's kind
 * and listing an item's properties all read that table, so an entry added there reaches all three.
 */
import { type ItemPatch, patchItem } from '../core/item-patch'
import type { CompositionControl, ItemType, TimelineItem } from '../records'
import { restyleText } from '../values/text-spans'

interface ControlledProperty {
  type: ItemType
  kind: CompositionControl['kind']
  set(item: TimelineItem, value: string): TimelineItem
}

/** What a control may set, by the property's key. */
const CONTROLLED_PROPERTIES: ReadonlyMap<string, ControlledProperty> = new Map([
  [
    'text',
    {
      type: 'text',
      kind: 'text',
      set(item, value) {
        // Equal text returns the item itself, which the identity check after applying counts on.
        if (item.type !== 'text' || item.text === value) return item
        const { text, textSpans } = restyleText(item, value)
        return patchItem(item, { text, textSpans })
      },
    },
  ],
  colored('textColor', 'text', 'color'),
  colored('textBackgroundColor', 'text', 'backgroundColor'),
  colored('fillColor', 'shape', 'fillColor'),
  colored('strokeColor', 'shape', 'strokeColor'),
])

/** The inner items with a compound clip's own texts and colours; the same list when nothing changes. */
export function applyCompositionControlValues(
  items: TimelineItem[],
  controls: readonly CompositionControl[],
  valueById: Readonly<Record<string, unknown>> | undefined,
): TimelineItem[] {
  if (!valueById) return items
  const changes = new Map<string, { property: ControlledProperty; value: string }[]>()
  for (const { id, targetItemId, property } of controls) {
    const value = Object.hasOwn(valueById, id) ? valueById[id] : undefined
    const controlled = CONTROLLED_PROPERTIES.get(property)
    // Values of another type are skipped, but an empty string passes and does get set.
    if (typeof value !== 'string' || !controlled) continue
    const change = { property: controlled, value }
    const others = changes.get(targetItemId)
    if (others) others.push(change)
    else changes.set(targetItemId, [change])
  }
  if (changes.size === 0) return items
  // Changes run in the order of the controls: if two set the same property of one item, the later
  // one wins.
  const next = items.map((item) =>
    (changes.get(item.id) ?? []).reduce((current, { property, value }) => property.set(current, value), item),
  )
  // `map` makes a new array even when no entry differs, so the old one is handed back for callers
  // that compare by identity.
  return next.every((item, at) => item === items[at]) ? items : next
}

/** How a control of that property is edited; undefined when the item cannot take one. */
export function controlKindOf(
  item: TimelineItem | undefined,
  property: string,
): CompositionControl['kind'] | undefined {
  const controlled = CONTROLLED_PROPERTIES.get(property)
  return item && controlled?.type === item.type ? controlled.kind : undefined
}

/** What of the item a control may set. */
export function controlledPropertiesOf({ type }: TimelineItem): string[] {
  return [...CONTROLLED_PROPERTIES].flatMap(([property, controlled]) =>
    controlled.type === type ? [property] : [],
  )
}

function colored(
  key: string,
  type: ItemType,
  field: 'color' | 'backgroundColor' | 'fillColor' | 'strokeColor',
): [string, ControlledProperty] {
  return [
    key,
    {
      type,
      kind: 'color',
      // A control may point at an item of another type, which then stays as it is.
      set: (item, value) => (item.type === type ? patchItem(item, { [field]: value } as ItemPatch) : item),
    },
  ]
}
