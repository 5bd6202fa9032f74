/*
 * Tests what a new behaviour aims at, which settings are refused and where the error points, and
 * how the state changes of a group become keys for one property of a layer. The tests share a text
 * layer `t` and a shape layer `s`, and most of the key tests read the same list of changes.
 */
import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { describe, expect, it } from 'vitest'
import type { GroupStates, LayerBehaviour } from '@/document/records'
import { makeLayer } from '../values/layer-fixture'
import { checkBehaviour, createBehaviour, stateAnimationKeys } from './behaviours'

const layers = [makeLayer('t', {}, { type: 'text' }), makeLayer('s')]

describe('new behaviours', () => {
  it('aim where they can, with amounts that fit', () => {
    expect(createBehaviour('oscillate', 'b', ['position', 'x'], layers)).toMatchObject({
      targetProperty: 'position',
      amplitude: { x: 20, y: 20 },
    })
    expect(createBehaviour('audio', 'b', ['opacity'], layers)).toMatchObject({
      targetProperty: 'opacity',
      max: 20,
    })
    // Only `x` is offered, yet looking at something means turning, so rotation is expected as the
    // target.
    expect(createBehaviour('look-at', 'b', ['x'], layers)).toMatchObject({
      targetProperty: 'rotation',
      sourceItemId: 't',
    })
    // The path comes from the shape layer, although the text layer stands first in the list.
    expect(createBehaviour('follow-path', 'b', ['x'], layers)).toMatchObject({ pathItemId: 's' })
  })

  it('are refused where the layer cannot move so', () => {
    // Lays a patch over an oscillation of the rotation that passes by itself, as the first
    // expectation shows, so a refusal can only come from the patch.
    const check = (patch: object) =>
      checkBehaviour(
        layers[1]!,
        { ...createBehaviour('oscillate', 'b', ['rotation'], layers), ...patch } as LayerBehaviour,
        '/b/0',
      )
    expect(check({})).toBeUndefined()
    expect(check({ targetProperty: 'volume' })?.message).toBe(
      'The volume property does not animate on shape layers.',
    )
    // Rotation is a single number, so an amplitude with two axes does not fit it.
    expect(check({ amplitude: { x: 1, y: 1 } })?.pointer).toBe('/b/0/amplitude')
    expect(check({ start: 5, end: 2 })?.pointer).toBe('/b/0/end')
  })
})

describe('group states', () => {
  const state = (id: string, x: number, hidden = false) => ({
    id,
    name: id,
    layers: { s: { values: { x }, hidden } },
  })
  const change = (frame: number, stateId: string, easing: EasingId = 'ease-in-out') => ({
    id: `${frame}`,
    frame,
    stateId,
    durationFrames: 10,
    easing,
  })
  // The second change comes while the first still runs, the third names a state that does not
  // exist, and the last leaves `x` at 50 but hides the layer.
  const groupStates: GroupStates = {
    states: [state('a', 0), state('b', 50), state('c', 50, true)],
    changes: [
      change(0, 'b'),
      change(5, 'a', 'ease-in'),
      change(40, 'gone'),
      change(50, 'b'),
      change(70, 'c'),
    ],
  }

  it('become keys, one move after the other', () => {
    const { keys } = stateAnimationKeys(groupStates, 20, makeLayer('s', {}, { from: 10 }), 'x', 'scalar')!
    // Frames count from the layer's start: 20 - 10 puts the change at 0 on frame 10. The change at
    // 5 would begin at 15 but waits until the first move ends at 20, and that key serves both. The
    // unknown state adds nothing, the change at 50 runs from 60 to 70, and the last one leaves `x`
    // as it is. A key carries the easing of the move that begins there, or `linear` where none
    // does.
    expect(keys.map(({ frame, value, easing }) => [frame, value, easing])).toEqual([
      [10, 0, 'ease-in-out'],
      [20, 50, 'ease-in'],
      [30, 0, 'linear'],
      [60, 0, 'ease-in-out'],
      [70, 50, 'linear'],
    ])
  })

  it('move from and to the own value of a layer that a state does not name', () => {
    const layer = makeLayer('t', { x: 7, opacity: 0.8 })
    const states: GroupStates['states'] = [
      { id: 'rest', name: 'Rest', layers: {} },
      { id: 'open', name: 'Open', layers: { t: { values: { x: 300 }, hidden: true } } },
    ]
    const changes = [change(0, 'open'), change(20, 'rest')]
    const valuesOf = (property: string) =>
      stateAnimationKeys({ states, changes }, 0, layer, property, 'scalar')?.keys.map(({ value }) => value)
    // Two moves give four keys. State `rest` does not name the layer, so its own 7 and 0.8 stand
    // there; hiding takes the opacity to 0. No state gives a `y`, so there are no keys for it.
    expect([valuesOf('x'), valuesOf('opacity'), valuesOf('y')]).toEqual([
      [7, 300, 300, 7],
      [0.8, 0, 0, 0.8],
      undefined,
    ])
  })

  it('fade hidden layers and leave others alone', () => {
    const fade = stateAnimationKeys(groupStates, 0, layers[1]!, 'opacity', 'scalar')!
    // Only state `c` hides the layer, so of the five changes just the last one moves the opacity.
    expect(fade.keys.map(({ value }) => value)).toEqual([1, 0])
    expect(stateAnimationKeys(groupStates, 0, layers[0]!, 'x', 'scalar')).toBeNull()
  })
})
