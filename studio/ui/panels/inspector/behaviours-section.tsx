/*
 * Lists the behaviours of one layer and lets the user add, change and remove them. The list lives
 * in the keyframes store under the id of the item; a handler builds a whole new list and passes it
 * to setBehaviours, and the store then feeds it back to the rows. New behaviours and existing rows
 * are offered the same properties and the same other layers. A layer with a box also gets a row
 * that starts a motion sketch on the preview.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { Plus } from 'lucide'
import { createBehaviour } from '@/animation/drivers/behaviours'
import { animatablePropertiesOf } from '@/animation/properties/animatable-properties'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { newId } from '@/base/ids'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { setBehaviours } from '@/editing/keys/behaviour-commands'
import { isBoxed, moveBlockOf } from '@/ui/canvas/shown-items'
import { Button } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { BEHAVIOUR_FIELDS, type BehaviourType } from './behaviour-fields'
import { BehaviourRow } from './behaviour-row'
import { EditOnPreview } from './edit-on-preview'
import './effects-section.css'
import { PropertySection } from './property-rows'

const AddIcon = createIcon(Plus, 'AddIcon')
/**
 * The order of the keys in BEHAVIOUR_FIELDS is the order of the menu, and a type added there
 * appears here without further work.
 */
const TYPES = Object.keys(BEHAVIOUR_FIELDS) as BehaviourType[]

/** What moves the layer by rules. */
export function BehavioursSection({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // The selector gives back the stored list or undefined. The fallback to an empty list stays
  // outside it, since a new array made inside would differ at each read.
  const behaviours = useStore(
    KeyframesStore,
    (state) => state.keyframes.find(({ itemId }) => itemId === item.id)?.behaviours,
  )
  const items = useStore(ItemsStore, (state) => state.items)
  const list = behaviours ?? []
  // A layer is not offered to itself as the one to follow.
  const otherLayers = items.filter(({ id }) => id !== item.id)
  const properties = movedProperties(item)
  // The new behaviour goes to the end. Like the change and removal handlers below, this replaces
  // the whole list; those two find their entry by identity, so the row must be given the very
  // object that is in the list.
  const add = (type: BehaviourType) =>
    setBehaviours(item.id, [...list, createBehaviour(type, newId(), properties, otherLayers)])
  return (
    <PropertySection title={translate('editor.behaviours.title')} defaultOpen={list.length > 0}>
      <ButtonMenu
        button={
          <Button variant="secondary" size="xs">
            <AddIcon />
            {translate('editor.behaviours.add')}
          </Button>
        }
        align="start"
      >
        {TYPES.map((type) => (
          <DropdownMenuItem key={type} onSelect={() => add(type)}>
            {translate(`editor.behaviours.types.${type}`)}
          </DropdownMenuItem>
        ))}
      </ButtonMenu>
      {list.map((behaviour) => (
        <BehaviourRow
          key={behaviour.id}
          behaviour={behaviour}
          properties={properties}
          otherLayers={otherLayers}
          onChange={(next) =>
            setBehaviours(
              item.id,
              list.map((entry) => (entry === behaviour ? next : entry)),
            )
          }
          onRemove={() =>
            setBehaviours(
              item.id,
              list.filter((entry) => entry !== behaviour),
            )
          }
        />
      ))}
      {list.length === 0 && <p className="quobrix-effects-empty">{translate('editor.behaviours.empty')}</p>}
      {isBoxed(item) && <MotionSketchRow item={item} />}
    </PropertySection>
  )
}

function MotionSketchRow({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // Either the text that says why the layer cannot be moved, or undefined when it can. The same
  // value replaces the hint and disables the button, so the two cannot disagree.
  const block = moveBlockOf(item)
  return (
    <>
      <p className="quobrix-effects-empty">{block ?? translate('preview.motionSketch.hint')}</p>
      <EditOnPreview
        editing={{ kind: 'motionSketch', itemId: item.id }}
        label={translate('preview.motionSketch.start')}
        disabled={block !== undefined}
      />
    </>
  )
}

/** Pairs first, then the single numbers that belong to none. */
function movedProperties(item: TimelineItem): string[] {
  // Only what this item can animate is offered, so the result differs from one kind of item to
  // another.
  const offered = animatablePropertiesOf(item)
  // A pair counts only when all its parts are offered. With one part missing the pair is left out,
  // and the part that remains can still be listed as a single number.
  const pairs = Object.entries(VECTOR_COMPONENTS).filter(([, parts]) =>
    parts.every((part) => offered.includes(part)),
  )
  // Keeps the parts of accepted pairs from being listed a second time on their own.
  const inPairs = new Set<string>(pairs.flatMap(([, parts]) => parts))
  // A key that cannot be parsed, or whose kind is not a number, is dropped.
  const numbers = offered.filter((key) => !inPairs.has(key) && parsePropertyKey(key)?.kind === 'number')
  // If position has the parts x and y, and the item offers x, y and rotation, the answer is
  // position, rotation.
  return [...pairs.map(([property]) => property), ...numbers]
}
