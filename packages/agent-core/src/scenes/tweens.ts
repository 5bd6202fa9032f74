/** A call of the tweening library, as a script's text tells it. Times are seconds of the owner's timeline. */
export interface SceneTween {
  /** The variable that the call hangs on; `gsap` for a tween of its own. */
  owner: string
  method: TweenMethod
  selector: string
  props: readonly string[]
  /** Not a number where the text does not tell. */
  start: number
  end: number
  overwrite: boolean
}

type TweenMethod = 'to' | 'from' | 'fromTo' | 'set'

/** Where the next tween of a timeline begins. */
interface TweenCursor {
  end: number
  lastStart: number
  lastEnd: number
}

/** The settings of an object with their values, as far as those are plain. */
interface VarsObject {
  end: number
  values: ReadonlyMap<string, string | undefined>
}

const DEFAULT_DURATION = 0.5
/** An object nested more deeply is no tween's settings. */
const MAX_NESTED_OBJECTS = 500

/** The dot comes first: a search that began with the owner would read long names again and again. */
const TWEEN_CALL = /\.(?<=([\w$]+|\))\s*\.)(to|fromTo|from|set)\(\s*(["'`])([^"'`]*)\3\s*,/g

export function tweensOf(script: string): SceneTween[] {
  const objectAt = objectFinder(script)
  const cursors = new Map<string, TweenCursor>()
  const tweens: SceneTween[] = []
  let chainedOwner: string | undefined
  for (const call of script.matchAll(TWEEN_CALL)) {
    const owner = call[1] === ')' ? chainedOwner : call[1]
    if (!owner) continue
    chainedOwner = owner
    const method = call[2] as TweenMethod
    const first = objectAt(call.index + call[0].length)
    if (!first) continue
    const comma = method === 'fromTo' ? script.indexOf(',', first.end) : -1
    const vars = (comma < 0 ? undefined : objectAt(comma + 1)) ?? first
    const duration = method === 'set' ? 0 : durationOf(vars)
    const start =
      owner === 'gsap'
        ? Number.parseFloat(vars.values.get('delay') ?? '0')
        : placeTween(cursors, owner, positionAfter(script, vars.end), duration)
    tweens.push({
      owner,
      method,
      selector: call[4]!.trim(),
      props: [...new Set([...first.values.keys(), ...vars.values.keys()])],
      start,
      end: start + duration,
      overwrite: /^(?:true|.auto.)$/.test(vars.values.get('overwrite') ?? ''),
    })
  }
  return tweens
}

function durationOf({ values }: VarsObject): number {
  return values.has('duration') ? Number.parseFloat(values.get('duration') ?? '') : DEFAULT_DURATION
}

/** Moves the timeline's cursor over the tween and tells where the tween starts. */
function placeTween(
  cursors: Map<string, TweenCursor>,
  owner: string,
  position: string | undefined,
  duration: number,
): number {
  const cursor = cursors.get(owner) ?? { end: 0, lastStart: 0, lastEnd: 0 }
  const start = position === undefined ? cursor.end : startAt(position, cursor)
  const end = start + duration
  cursors.set(owner, { end: Math.max(cursor.end, end), lastStart: start, lastEnd: end })
  return start
}

/** A position such as 1.5, "<0.25", ">" or "+=1"; not a number for a label or an expression. */
function startAt(position: string, cursor: TweenCursor): number {
  const text = position.replace(/\s+/g, '')
  if (/^-?[\d.]+$/.test(text)) return Number.parseFloat(text)
  const [, anchor, sign, offset = '0'] = /^([<>])?([+-]=)?(-?[\d.]+)?$/.exec(text) ?? []
  if (!anchor && !sign) return Number.NaN
  const base = anchor === '<' ? cursor.lastStart : anchor === '>' ? cursor.lastEnd : cursor.end
  return base + (sign === '-=' ? -1 : 1) * Number.parseFloat(offset)
}

/** The position argument behind the settings; "?" for one that is no plain value. */
function positionAfter(script: string, end: number): string | undefined {
  const comma = /\s*,\s*/y
  comma.lastIndex = end
  if (!comma.test(script) || script[comma.lastIndex] === ')') return undefined
  const value = /(?:(-?[\d.]+)|"([^"]*)"|'([^']*)')\s*(?:,\s*)?\)/y
  value.lastIndex = comma.lastIndex
  const [, number, doubleQuoted, singleQuoted] = value.exec(script) ?? []
  return number ?? doubleQuoted ?? singleQuoted ?? '?'
}

function objectFinder(script: string): (position: number) => VarsObject | undefined {
  const objects = new Map<number, VarsObject | undefined>()
  const blanks = /\s*/y
  return (position) => {
    blanks.lastIndex = position
    blanks.test(script)
    const start = blanks.lastIndex
    if (script[start] === '{' && !objects.has(start)) readObjects(script, start, objects)
    return objects.get(start)
  }
}

/**
 * Reads the object at a place together with those inside it, so that calls within calls take one pass.
 * An object that does not close stays unread.
 */
function readObjects(script: string, from: number, objects: Map<number, VarsObject | undefined>): void {
  const open: { start: number; groups: number; values: Map<string, string | undefined> }[] = []
  const setting = /\s*([A-Za-z_$][\w$]*)\s*:\s*(-?[\d.]+|true\b|'auto'|"auto")?/y
  const readSetting = ({ values }: (typeof open)[number], at: number) => {
    setting.lastIndex = at
    const [, key, value] = setting.exec(script) ?? []
    if (key && !values.has(key)) values.set(key, value)
  }
  for (let at = from; at < script.length && open.length <= MAX_NESTED_OBJECTS; at++) {
    const character = script[at]!
    if (character === '{') {
      const inner = { start: at, groups: 0, values: new Map<string, string | undefined>() }
      objects.set(at, undefined)
      open.push(inner)
      readSetting(inner, at + 1)
      continue
    }
    const current = open.at(-1)!
    switch (character) {
      case '"':
      case "'":
      case '`':
        at = script.indexOf(character, at + 1)
        if (at < 0) return
        break
      case '}':
        open.pop()
        objects.set(current.start, { end: at + 1, values: current.values })
        if (open.length === 0) return
        break
      case '(':
      case '[':
        current.groups++
        break
      case ')':
      case ']':
        current.groups--
        break
      case ',':
        if (current.groups === 0) readSetting(current, at + 1)
    }
  }
}
