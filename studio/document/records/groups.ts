/*
 * Reads the stored style of a group, with its optional layout, and the stored arrangements of its
 * layers with the timed changes between them. Nested readers first settle the shape of each
 * record. `normalizeLayerStates` then applies the rules that span records: unique ids, limits on
 * their number, changes that lead to a kept arrangement, and order by frame.
 */
import { EASING_IDS } from '@quobrix/agent-core/catalogue/easings'
import {
  choiceOf,
  type Found,
  listOf,
  numbersOf,
  numberWithin,
  type Reader,
  readFlag,
  readNumber,
  readText,
  readTrue,
  recordByKey,
  recordOf,
  wholeWithin,
  withDefault,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'

const MAX_GROUP_STATES = 12
const MAX_STATE_CHANGES = 200

type Insets = [number, number, number, number]

/** One number stands for all four. */
const readInsets: Reader<Insets> = (value) =>
  numbersOf<Insets>(4)(isNumber(value) ? Array(4).fill(value) : value)?.map((inset) => Math.max(0, inset)) as
    | Insets
    | undefined

const readLayoutFields = recordOf(
  {
    direction: choiceOf('row', 'column', 'grid'),
    gap: numberWithin(0, 10_000),
    columns: wholeWithin(1, 100),
    align: choiceOf('start', 'center', 'end'),
    justify: choiceOf('start', 'center', 'end', 'space-between'),
    /** The box hugs its layers when absent. */
    sizing: choiceOf('fixed-width', 'fixed-height', 'fixed'),
  },
  ['direction'],
)

export interface ContainerLayout extends Found<typeof readLayoutFields> {}

/**
 * `columns` means something to a grid alone, so a row or column loses it: `{ direction: 'row',
 * gap: 8, columns: 3 }` becomes `{ direction: 'row', gap: 8 }`.
 */
const normalizeContainerLayout: Reader<ContainerLayout> = (value) => {
  const layout = readLayoutFields(value)
  if (!layout || layout.direction === 'grid') return layout
  const { columns: _, ...line } = layout
  return line
}

export const readGroupStyle = recordOf({
  fillColor: readText,
  strokeColor: readText,
  strokeWidth: numberWithin(0, Number.POSITIVE_INFINITY),
  /** Top left, top right, bottom right, bottom left. */
  cornerRadii: readInsets,
  /** Top, right, bottom, left. */
  padding: readInsets,
  clipContent: readTrue,
  compositeAsOne: readTrue,
  layout: normalizeContainerLayout,
})

export interface GroupStyle extends Found<typeof readGroupStyle> {}

/**
 * Every field is optional, so an arrangement may record just a part of a layer.
 */
const readStateLayer = recordOf({
  values: recordOf({
    x: readNumber,
    y: readNumber,
    width: readNumber,
    height: readNumber,
    rotation: readNumber,
    opacity: numberWithin(0, 1),
  }),
  colors: recordByKey(readText),
  hidden: readFlag,
})

export interface GroupStateLayer extends Found<typeof readStateLayer> {}

const readGroupState = recordOf(
  {
    id: readText,
    name: withDefault(readText, ''),
    captureFrame: readNumber,
    /** By item id. */
    layers: withDefault(recordByKey(readStateLayer), {}),
  },
  ['id'],
)

export interface GroupState extends Found<typeof readGroupState> {}

/**
 * The range of `frame` has no lower bound, so a change may lie before frame 0, while a duration
 * starts at 1.
 */
const readStateChange = recordOf(
  {
    id: readText,
    frame: wholeWithin(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY),
    stateId: readText,
    durationFrames: withDefault(wholeWithin(1, Number.POSITIVE_INFINITY), 1),
    easing: withDefault(choiceOf(...EASING_IDS), 'ease-in-out'),
  },
  ['id', 'frame', 'stateId'],
)

/** Arrangements of a group's layers and the moves between them; frames of the group. */
const readGroupStates = recordOf(
  { states: listOf(readGroupState), changes: withDefault(listOf(readStateChange), []) },
  ['states'],
)

export interface GroupStates extends Found<typeof readGroupStates> {}

/** Nothing without an arrangement; a change leads to one that there is. */
export const normalizeLayerStates: Reader<GroupStates> = (value) => {
  const stored = readGroupStates(value)
  if (!stored) return undefined
  // Repeats go before the limit is applied, so they take up no places: 13 records of which two
  // share an id leave all 12 distinct ones.
  const states = firstOfEachId(stored.states).slice(0, MAX_GROUP_STATES)
  // Tested against the shortened list, so changes that lead to an arrangement beyond the limit are
  // dropped too.
  const changes = stored.changes.filter(({ stateId }) => states.some(({ id }) => id === stateId))
  // Of changes that share an id the first stored one stays, even if another has an earlier frame.
  // Sorting comes before the cut, so the latest changes are those left out, and it works on the
  // new array from the filter, not on the stored one.
  return {
    states,
    changes: firstOfEachId(changes)
      .sort((a, b) => a.frame - b.frame)
      .slice(0, MAX_STATE_CHANGES),
  }
}

function firstOfEachId<T extends { id: string }>(records: readonly T[]): T[] {
  const met = new Set<string>()
  // `add` returns the set, which is truthy, so a new id is noted and passed in one step.
  return records.filter(({ id }) => !met.has(id) && met.add(id))
}
