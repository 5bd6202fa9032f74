/*
 * Draws one lit plane through the GPU scene pass and compares single pixels with the colours
 * lightingReference gives for the same case. A case that names a caster adds a second plane which
 * only casts a shadow. Each case takes two paths: it goes unchanged to the reference, and is
 * turned into planes, lights and a camera for the pass, so a new field must be carried over by
 * hand here. The last test runs the finishing checks.
 */
import { expect, it } from 'vitest'
import type { LightOptions, MaterialOptions } from '@/document/records'
import { testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { defaultCamera, lookAt, translation4 } from '@/scene3d/math/layer-model'
import { loadScene3DPass } from '@/scene3d/pass/load-pass'
import type { ScenePlane } from '@/scene3d/pass/records'
import { materialDefaults } from '@/scene3d/run/materials'
import { finishingChecks } from './finishing-checks'
import { type LightingFixture, lightingReference } from './lighting-reference'

const SIZE = { width: 64, height: 36 }
const CENTRE = { pointOfInterest: [32, 18, 0], position: [32, 18, -60] } as const
const SHINY: Partial<MaterialOptions> = {
  diffuse: 60,
  specularIntensity: 70,
  specularShininess: 40,
  metal: 50,
}
const samples: [number, number][] = [
  [8, 8],
  [32, 18],
  [52, 30],
]

type Case = LightingFixture['cases'][number]

function cased(lights: LightOptions[], fields: Partial<Case> = {}): Case {
  // CENTRE is spread first so that a light's own values win: the low sun shines from [200, 10,
  // -90] but still aims at the centre of the layer.
  const placed = lights.map((light) => ({ ...CENTRE, ...light }))
  return { surface: '#cc8844', material: SHINY, lights: placed, samples, ...fields }
}

it.each<[string, Case]>([
  ['an ambient light', cased([{ lightType: 'ambient', intensity: 60, color: '#ffeecc' }])],
  [
    'a low sun',
    cased([{ lightType: 'directional', intensity: 80, position: [200, 10, -90] } as LightOptions]),
  ],
  ['a fading lamp', cased([{ lightType: 'point', falloff: 'smooth', radius: 40, falloffDistance: 60 }])],
  ['a distant lamp', cased([{ lightType: 'point', falloff: 'inverse-square-clamped', radius: 50 }])],
  ['a spot', cased([{ lightType: 'spot', coneAngle: 50, coneFeather: 60, intensity: 90 }])],
  [
    'a shadow of coloured glass',
    cased(
      [
        {
          lightType: 'directional',
          castsShadows: true,
          shadowDarkness: 80,
          position: [12, 18, -60],
        } as LightOptions,
      ],
      {
        caster: { left: 0, top: 0, right: 24, bottom: 36, z: -20, color: '#ff0000', lightTransmission: 50 },
        samples: [
          [25, 18],
          [54, 18],
        ],
      },
    ),
  ],
])('lights a layer by %s as the reference says', async (_, lit) => {
  // One case goes in, so the first entry of the answer holds its colours, in the order of its
  // samples.
  const [expected] = lightingReference({ ...SIZE, cases: [lit] })
  const pass = (await loadScene3DPass(await testDevice()))!
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  const context = canvas.getContext('2d')!
  const { caster } = lit
  // The corners run from the top left through top right and bottom right to bottom left. A plane
  // at z 0 spans the whole frame, and any other z takes its width from the caster. Of the caster's
  // edges only right is read, so a caster has to start at the top left and fill the height to
  // match the reference.
  const plane = (
    color: string,
    material: Partial<MaterialOptions>,
    trackOrder: number,
    z = 0,
  ): ScenePlane => ({
    item: {} as ScenePlane['item'],
    surface: testCanvas(color),
    placement: translation4(0, 0, z),
    opacity: 1,
    material: materialDefaults(material),
    trackOrder,
    corners: [0, 1, 2, 3].map((corner) => ({
      x: corner === 1 || corner === 2 ? (z === 0 ? SIZE.width : caster!.right) : 0,
      y: corner > 1 ? SIZE.height : 0,
    })),
  })
  await pass.render({
    ...SIZE,
    frame: 0,
    fps: 30,
    colorSpace: 'srgb',
    camera: defaultCamera(SIZE),
    planes: [
      plane(lit.surface, lit.material!, 1),
      ...(caster
        ? [
            plane(
              caster.color,
              { castsShadows: 'only', lightTransmission: caster.lightTransmission },
              0,
              caster.z,
            ),
          ]
        : []),
    ],
    lights: lit.lights.map((light, index) => {
      // The direction is read out of the same rotation the pass receives, so the two cannot
      // disagree about where a light points.
      const rotation = lookAt(light.position, light.pointOfInterest)
      const direction = [rotation[8]!, rotation[9]!, rotation[10]!] as const
      return { ...light, id: String(index), trackOrder: 0, rotation, direction }
    }),
    models: [],
    solids: [],
    shadows: { quality: 'high', filter: 'pcf' },
    output: context,
  })
  for (const [index, [x, y]] of lit.samples.entries()) {
    const drawn = [...context.getImageData(x, y, 1, 1).data.subarray(0, 3)]
    // The reference can hold null for a sample, so this has to come before the reads below that
    // assume a colour.
    expect(expected![index]).not.toBeNull()
    // The worst of the three channels counts, not their mean: 100, 50, 20 against 101, 50, 23
    // differs by 3 and fails. Alpha is cut off above.
    const difference = Math.max(...drawn.map((value, at) => Math.abs(value - expected![index]![at]!)))
    expect(difference, `${drawn} instead of ${expected![index]}`).toBeLessThanOrEqual(2)
  }
})

it('finishes on the GPU as on the processor', async () => {
  const checks = await finishingChecks()
  expect(checks.filter(({ ok }) => !ok)).toEqual([])
  // Without the count, an empty or shortened list would pass the line above.
  expect(checks).toHaveLength(10)
})
