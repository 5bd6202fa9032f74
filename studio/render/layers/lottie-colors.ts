import { isRecord } from '@quobrix/agent-core/plain-data'
import type { RgbUnit } from '@/base/color'
import { recordsIn } from '@/document/load/stored-timelines'
import { type Fields, isNumber } from '@/document/values/stored-fields'

/** A fill or stroke of an animation that can be given another colour. */
export interface LottieColorTarget {
  label: string
  /** The label is a name that somebody gave it. */
  named: boolean
  read(): RgbUnit
  write(color: Readonly<RgbUnit>): void
}

/** As authoring tools name what nobody has named. */
const STANDARD_NAME =
  /^(?:group|shape|fill|stroke|path|rect(?:angle)?|ellipse|polystar|layer|shape layer|vector)[ _-]*\d*$/i

/** Visits them in the order of the file; the ids are `c0`, `c1` and so on. */
export function enumerateLottieColorSlots(
  animation: Fields,
  visit: (target: LottieColorTarget, slotId: string) => void,
): void {
  let count = 0
  visitShapes(animation.layers, (element, layer) => {
    const name = cleanName(element.nm)
    const word = element.ty === 'st' ? 'Stroke' : 'Fill'
    const label = name || `${cleanName(layer.nm)} ${word}`.trim()
    const isNamed = name !== '' && !STANDARD_NAME.test(name)
    for (const target of findLottieColorTargets(element, label, isNamed)) visit(target, `c${count++}`)
  })
}

/** A colour that hangs on a slot is changed with the slot. */
function findLottieColorTargets(element: Fields, label: string, named: boolean): LottieColorTarget[] {
  const color = element.c
  if (!isPainted(element) || !isRecord(color) || color.sid !== undefined) return []
  const values = colorValues(color)
  const [first] = values
  if (!first) return []
  return [
    {
      label,
      named,
      read: () => first.slice(0, 3) as RgbUnit,
      write: (paint) => {
        for (const value of values) value.splice(0, 3, ...paint)
      },
    },
  ]
}

/** True when the animation has the slot, or something that hangs on it. */
export function setLottieSlotColor(animation: Fields, slotId: string, paint: Readonly<RgbUnit>): boolean {
  const slots = isRecord(animation.slots) ? animation.slots : {}
  const slot = Object.hasOwn(slots, slotId) ? slots[slotId] : undefined
  let isChanged = false
  const repaint = (color: Fields) => {
    isChanged = true
    const values = colorValues(color)
    for (const value of values) value.splice(0, 3, ...paint)
    if (values.length === 0) Object.assign(color, { a: 0, k: [...paint, 1] })
  }
  if (isRecord(slot) && isRecord(slot.p)) repaint(slot.p)
  visitShapes(animation.layers, (element) => {
    if (isPainted(element) && isRecord(element.c) && element.c.sid === slotId) repaint(element.c)
  })
  return isChanged
}

function visitShapes(layers: unknown, visit: (element: Fields, layer: Fields) => void): void {
  for (const layer of recordsIn<Fields>(layers)) {
    const visitAll = (elements: unknown) => {
      for (const element of recordsIn<Fields>(elements)) {
        if (element.ty === 'gr') visitAll(element.it)
        else visit(element, layer)
      }
    }
    visitAll(layer.shapes)
  }
}

function isPainted({ ty }: Fields): boolean {
  return ty === 'fl' || ty === 'st'
}

/** The lists of channels themselves: the one that stands still, or those of all keys. */
function colorValues({ a, k }: Fields): number[][] {
  const values = a === 1 ? recordsIn<Fields>(k).flatMap(({ s, e }) => [s, e]) : [k]
  return values.filter(
    (value): value is number[] => Array.isArray(value) && value.length >= 3 && value.every(isNumber),
  )
}

function cleanName(name: unknown): string {
  return typeof name === 'string' ? name.replace(/\s+/g, ' ').trim() : ''
}
