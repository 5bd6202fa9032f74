/*
 * Names everything that can carry keyframes: the properties, the groups they are listed in and the
 * lanes that are numbered or named at run time. Property names are not written here but computed
 * by `laneLabelOf` from the catalogue keys, and the font axis names come from the same label
 * module. The German import is for types only and vanishes when compiled, so no German text is
 * loaded with the English.
 */
import { COLOR_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/color-properties'
import { DISCRETE_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/properties'
import { VECTOR_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/property-keys'
import { FONT_AXIS_LABELS, laneLabelOf } from '@/animation/properties/lane-labels'
import type german from '../de/keyframes'

/**
 * The four catalogues together are the full list of property names built here; a property in none
 * of them gets no label. A key found in two of them does no harm, since `Object.fromEntries` keeps
 * one entry per key.
 */
const keys = [...PROPERTY_KEYS, ...DISCRETE_PROPERTY_KEYS, ...COLOR_PROPERTY_KEYS, ...VECTOR_PROPERTY_KEYS]

/** Called as agents call them. The type check learns from the German ones which there are. */
const properties = Object.fromEntries(keys.map((key) => [key, laneLabelOf(key)])) as Record<
  keyof (typeof german)['keyframes']['properties'],
  string
>

/**
 * Lane texts with `{{number}}` print the number as given: 3 in `inX` reads "Vertex 3 in X". A
 * caller with an index from 0 has to add 1 first if people should count from 1.
 */
export default {
  keyframes: {
    properties,
    groups: {
      transform: 'Transform',
      textAppearance: 'Text appearance',
      crop: 'Crop',
      audio: 'Audio',
      effects: 'Effects',
      other: 'Other',
      time: 'Time',
      transform3d: '3D transform',
      camera: 'Camera',
      light: 'Light',
      material: 'Material',
      geometry: 'Extrusion',
      model: 'Surface',
      cornerPin: 'Corner pin',
      text: 'Text',
      shape: 'Shape',
      style: 'Layer styles',
      pathGeometry: 'Path geometry',
      colors: 'Colors',
      fontAxes: 'Font axes',
      shapeSettings: 'Paints and operators',
      textAnimators: 'Text animators',
    },
    lanes: {
      shapeOperator: 'Operator {{number}}',
      shapeBoolean: 'Shape {{number}}',
      positionX: 'Vertex {{number}} X',
      positionY: 'Vertex {{number}} Y',
      inX: 'Vertex {{number}} in X',
      inY: 'Vertex {{number}} in Y',
      outX: 'Vertex {{number}} out X',
      outY: 'Vertex {{number}} out Y',
      puppetPin: 'Puppet pin',
      audioMix: 'Audio effect mix',
      behaviourProgress: 'Behavior progress',
      rigIk: 'IK weight',
      rigParent: 'Parent weight',
      graphicControl: 'Setting: {{name}}',
    },
    fontAxes: FONT_AXIS_LABELS,
  },
}
