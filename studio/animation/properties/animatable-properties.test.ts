/*
 * Tests which properties a layer offers for animation, within which limits, and how their lanes
 * are read, written and labelled. Layers and keyframes come from fixtures that set only what a
 * case needs, so a missing setting is often the very thing tested. Property keys are plain strings
 * with parts split by colons, and the cases cover many of their kinds.
 */
import { describe, expect, it } from 'vitest'
import { makeKeyframes, makeLayer } from '../values/layer-fixture'
import {
  animatablePropertiesOf,
  colorPropertyReader,
  propertyLimits,
  propertyMatches,
  sameValueShape,
  textAnimatorPropertyMeta,
  visibleAnimatableProperties,
} from './animatable-properties'
import { laneLabelOf } from './lane-labels'
import { propertyAccess } from './property-access'

describe('what a layer can animate', () => {
  // Has a drop shadow and two extra fills, but no stroke, no 3D switch and no gradient as its main
  // fill. The keys expected and refused below follow from that.
  const shape = makeLayer(
    's',
    {},
    {
      fillColor: '#ff0000',
      extraFills: [{ color: '#00ff00' }, { color: '#0000ff', fillType: 'linear' }],
      layerStyles: { dropShadow: { color: '#000000' } },
    },
  )

  it('hangs on its settings', () => {
    const keys = animatablePropertiesOf(shape)
    for (const key of [
      'x',
      'dropShadowSize',
      'fillColor',
      'extraFill:0:color',
      'extraFill:1:opacity',
      'dropShadowColor',
    ]) {
      expect(keys, key).toContain(key)
    }
    // The second extra fill is a gradient, so its single colour is not offered although one is
    // set.
    for (const key of [
      'z',
      'extrusionDepth',
      'innerShadowSize',
      'gradientAngle',
      'strokeColor',
      'extraFill:1:color',
      'volume',
    ]) {
      expect(keys, key).not.toContain(key)
    }
    // The same kind of layer gains the 3D keys once its switch is on.
    expect(animatablePropertiesOf(makeLayer('s', {}, { threeD: true }))).toContain('rotationX')
  })

  it('shows time lanes only while they count, and every keyed lane', () => {
    const clip = makeLayer('v', {}, { type: 'video' })
    // Both time lanes have keys; the remap then hides the speed ramp.
    const time = makeKeyframes('v', { timeRemap: [[0, 0]], speedRamp: [[0, 1]] })
    const listed = visibleAnimatableProperties(clip, time)
    expect(listed).toContain('timeRemap')
    expect(listed).not.toContain('speedRamp')
    expect(visibleAnimatableProperties(clip)).not.toContain('timeRemap')
    // `z` needs the 3D switch, which is off here, yet its key keeps the lane visible at the end. A
    // name that is no property is dropped.
    expect(
      visibleAnimatableProperties(shape, makeKeyframes('s', { z: [[0, 1]], nonsense: [[0, 1]] })).at(-1),
    ).toBe('z')
  })
})

it('tells limits, matches and shapes', () => {
  const layer = makeLayer('a')
  expect(propertyLimits(layer, 'opacity')).toEqual([0, 1])
  expect(propertyLimits(layer, 'shapeRepeater:copies')).toEqual([1, 100])
  const shape = makeLayer('s', {}, { type: 'shape', shapeOperators: [{ type: 'puckerBloat', amount: 5 }] })
  expect(propertyLimits(shape, 'shapeOperator:0:amount')).toEqual([-100, 100])
  // The layer has no effect with this id, so there is nothing to limit.
  expect(propertyLimits(layer, 'effect:gpu-x:e1:radius')).toBeNull()
  expect(propertyMatches('position', 'x') && propertyMatches('x', 'position')).toBe(true)
  expect(propertyMatches('x', 'y')).toBe(false)
  expect(sameValueShape('position', 'scale') && !sameValueShape('position', 'x')).toBe(true)
  // An amount is held to its slider's range.
  expect(textAnimatorPropertyMeta('textAnimator:a:selector:s:amount')).toMatchObject({
    limits: [-100, 100],
    unit: '%',
  })
  // Rotation is not in the animator's own table, so its numbers come from the general property
  // definition.
  expect(textAnimatorPropertyMeta('textAnimator:a:rotation')).toMatchObject({
    limits: [-3600, 3600],
    decimals: 1,
  })
  expect(textAnimatorPropertyMeta('opacity')).toBeNull()
  expect(colorPropertyReader('opacity')).toBeNull()
})

it('reads and writes the settings of text animators', () => {
  const animator = {
    id: 'a1',
    name: '',
    enabled: true,
    properties: { opacity: 0 },
    selectors: [{ id: 's1', type: 'range', start: 3 }],
  }
  const text = makeLayer('t', {}, { type: 'text', textAnimators: [animator] })
  const scale = propertyAccess('textAnimator:a1:scaleY')!
  // The animator sets no scale yet, so there is nothing to read.
  expect(scale.read(text)).toBeUndefined()
  // The second write works on the layer that the first returned, so both changes must survive.
  // Writing only the Y scale fills in 100 for X.
  const next = propertyAccess('textAnimator:a1:selector:s1:start')!.write(scale.write(text, 40), 9)
  expect(next.textAnimators?.[0]).toMatchObject({
    properties: { scale: [100, 40] },
    selectors: [{ start: 9 }],
  })
})

it('colours captions without a look by their own colour', () => {
  // Has no caption look, so the colour must go to the layer's own field without creating a look.
  // The active colour has no such field to fall back on and reads as undefined.
  const plain = makeLayer('c', {}, { type: 'subtitle', cues: [], color: '#ffffff' })
  const colored = propertyAccess('captionColor')!.write(plain, '#ff0000')
  expect(colored).toMatchObject({ color: '#ff0000' })
  expect(colored).not.toHaveProperty('captionPresentation')
  expect(propertyAccess('captionColor')!.read(colored)).toBe('#ff0000')
  expect(propertyAccess('captionActiveColor')!.read(plain)).toBeUndefined()
})

// Places in keys count from 0 and in labels from 1, so `pathVertex:2` reads Vertex 3. A font axis
// without a known name shows its tag, and a key that nothing recognises is its own label.
it.each([
  ['trimPathEnd', 'Trim Paths End'],
  ['pathVertex:2:inX', 'Vertex 3 In X'],
  ['fontAxis:wght', 'Weight'],
  ['fontAxis:ABCD', 'ABCD axis'],
  ['textAnimator:a:selector:s:wigglesPerSecond', 'Text selector Wiggles Per Second'],
  ['behaviour:b1:progress', 'Behaviour progress'],
  ['rigParent:x:weight', 'Parent weight'],
  ['puppetPin:p:y', 'Puppet pin Y'],
  ['audioMix:fx', 'Audio effect mix'],
  ['graphicControl:a:b', 'Setting: a:b'],
  ['extraStroke:1:dashOffset', 'Stroke 2 Dash Offset'],
  ['gradientStop:0:color', 'Gradient stop 1 Color'],
  ['effect:gpu-x:e:radius', 'radius'],
  ['whatever', 'whatever'],
])('labels %s', (key, label) => {
  expect(laneLabelOf(key)).toBe(label)
})
