/*
 * Builds the composition for the scene benchmark: six layers in space, two lights and a camera,
 * all made as solids with overriding fields and handed over together with the title's keyframes
 * and the globe's address. Only the camera's depthOfField depends on the argument, so two films
 * with different arguments differ in nothing else.
 */
import type { TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeKeys, makeSolid } from '@/render/frame/frame-fixture'

/** Small enough for a GPU that is only software. */
export const SIZE = { width: 320, height: 180 }

/** Draco triangles under a KTX2 texture. */
const GLOBE = new URL('./globe.glb', import.meta.url).href

/** A globe and a title that grows, with a pane of glass between two cards; a lamp throws their shadows on the wall. */
export function makeStageFilm(depthOfField: boolean): ExportComposition {
  // The order of the spreads decides: fields may replace the material, while transform is merged
  // by itself and comes last. The far card gives only x, y and z and so stays 80 × 60.
  const layer = (id: string, color: string, transform: object, fields: object = {}): TimelineItem =>
    makeSolid(id, color, {
      trackId: id,
      threeD: true,
      material: { castsShadows: 'on' },
      ...fields,
      transform: { width: 80, height: 60, ...transform },
    })
  const layers = [
    layer('wall', '#e8e0d0', { width: 900, height: 520, z: 160 }),
    layer('far-card', '#2266cc', { x: -70, y: -10, z: 60 }),
    layer('near-card', '#22aa66', { x: -95, y: 25, z: -60, width: 50, height: 40 }),
    layer(
      'glass',
      '',
      { x: -85, y: 10, width: 60, height: 60, opacity: 0.5 },
      {
        type: 'model',
        source: { kind: 'primitive', shape: 'box' },
        model: { surface: { color: '#ff4040' } },
      },
    ),
    layer(
      'globe',
      '',
      { x: 75, y: 15, z: 20, width: 80, height: 80 },
      { type: 'model', mediaId: 'globe', src: GLOBE, source: { kind: 'gltf', mediaId: 'globe' } },
    ),
    layer(
      'title',
      '',
      { x: 10, y: -50, z: -20, width: 240, height: 60, rotationY: 20 },
      {
        type: 'text',
        text: 'Stage',
        fontFamily: 'Inter',
        fontWeight: 'bold',
        fontSize: 48,
        color: '#ffcc33',
        textAlign: 'center',
        verticalAlign: 'middle',
        extrusion: { depth: 10, bevelDepth: 1, sideColor: '#884400' },
      },
    ),
  ]
  // At z -360 the lamp stands before all layers, the nearest of which is at -60, so shadows fall
  // towards the wall at 160.
  const lamp = makeSolid('lamp', '', {
    type: 'light',
    trackId: 'lamp',
    threeD: true,
    light: { lightType: 'spot', intensity: 110, coneAngle: 100, castsShadows: true, shadowDiffusion: 6 },
    transform: { x: 120, y: -200, z: -360 },
  })
  // Ambient light comes from everywhere, so it needs no transform.
  const sky = makeSolid('sky', '', {
    type: 'light',
    trackId: 'sky',
    threeD: true,
    light: { lightType: 'ambient', intensity: 40 },
  })
  // From z -400 a focus distance of 400 ends at z 0, which leaves the near card at -60 and the
  // wall at 160 out of focus once depthOfField is on.
  const camera = makeSolid('camera', '', {
    type: 'camera',
    trackId: 'camera',
    camera: {
      kind: 'one-node',
      zoom: 400,
      depthOfField,
      focusDistance: 400,
      aperture: 40,
      irisShape: 'hexagon',
    },
    transform: { x: 0, y: 0, z: -400 },
  })
  // The depth goes from 5 to 65 within the 60 frames that the benchmark goes round, so the title's
  // solid keeps changing.
  const growth = makeKeys('title', {
    extrusionDepth: [
      [0, 5],
      [60, 65],
    ],
  })
  // sceneAssets is keyed by the mediaId that the globe's layer names; the two must change
  // together.
  return makeComposition([...layers, lamp, sky, camera], {
    ...SIZE,
    keyframes: [growth],
    colorBlending: 'linear',
    backgroundColor: '#101018',
    sceneAssets: new Map([['globe', GLOBE]]),
  })
}
