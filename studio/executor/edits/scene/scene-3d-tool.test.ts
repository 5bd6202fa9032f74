/*
 * Runs edit_3d through a started run and checks what it leaves in the document stores. Before each
 * test the editor is opened afresh with three layers: a 3D card, a flat layer and a text. The
 * record in a receipt gives the ids of the items that were made, and later calls and checks build
 * on these. The tests cover single undo steps, framing, scene settings, the report of
 * inspect_finishing, model screens, changes made by the person, and refusals.
 */
import type { Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import { beforeEach, describe, expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { documentPorts } from '@/document/load/ports'
import type { CameraItem, Composition, Scene3DSettings } from '@/document/records'
import { openEditor, startRun } from '../../core/editor-fixture'
import type { SceneEditRecord } from './scene-3d-refusals'
// Loaded here, as the first test would run out of time on a busy machine.
import './scene-3d-tool'

/**
 * Reads the store at each call, so it shows the item as the latest edit left it. The id has to
 * exist.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
const steps = () => HistoryStore.getState().undoStack.length

const edit3D = (...operations: object[]) => callEdit3D({ operations })

/**
 * Every call gets a run of its own. The details are those of the first thing the run asked, and
 * undefined if it asked nothing.
 */
async function callEdit3D(args: { operations: object[]; override?: boolean }) {
  const run = startRun()
  const receipt = await run.call('edit_3d', { summary: 'Build the set', ...args })
  return { ...receipt, details: run.asked[0]?.details, record: receipt.data as unknown as SceneEditRecord }
}

beforeEach(() => {
  openEditor()
  // Answers with the project as the store holds it, so a change of the project's settings can
  // finish without a real port.
  documentPorts.updateProject = async () => CurrentProjectStore.getState().currentProject!
  // The card starts at frame 20 and lies at z 300; the numbers in the tests below depend on both.
  // The layer named flat has no threeD, which makes it the one to be refused or left out.
  fillTimeline({
    items: [
      makeLayer('card', { width: 400, height: 200, z: 300 }, { threeD: true, from: 20 }),
      makeLayer('flat', { width: 400, height: 200 }),
      makeLayer('title', { width: 400, height: 200 }, { type: 'text', text: 'Hi' }),
    ],
  })
})

describe('edit_3d', () => {
  it('builds a set with camera, light, body and scene as one undo step', async () => {
    // Counted after the set-up, so that only the steps of the batch make a difference.
    const before = steps()
    const { status, record, details } = await edit3D(
      { type: 'add_camera', name: 'Main', focusOn: 'card', fStop: 4, depthOfField: true },
      { type: 'add_light', lightType: 'point', name: 'Lamp', castsShadows: true },
      { type: 'add_primitive', shape: 'sphere', color: '#ff0000', roughness: 0.4 },
      { type: 'set_material', itemIds: ['card'], diffuse: 80 },
      { type: 'set_scene', ambientOcclusion: { intensity: 1.5 }, toneMapping: 'aces' },
    )
    expect(status).toBe('success')
    expect(steps()).toBe(before + 1)
    // The spread tuple is only a way to write the four lines together. The line for set_scene, the
    // fifth operation, is not compared.
    expect(details?.slice(0, 4)).toEqual([
      ...['Add camera Main', 'Add point light Lamp', 'Add a sphere', 'Set material options on 1 layer'],
    ])
    const [cameraId] = record.cameraItemIds
    const camera = itemOf(cameraId!) as CameraItem
    expect(camera).toMatchObject({ label: 'Main', camera: { depthOfField: true } })
    // The new camera stands its zoom away from z 0, and the card lies 300 further on. With 0
    // digits the two may differ by less than 0.5.
    expect(record.focused[cameraId!]).toBeCloseTo(camera.camera.zoom! + 300, 0)
    expect(camera.camera.focusDistance).toBe(record.focused[cameraId!])
    expect(itemOf(record.lightItemIds[0]!)).toMatchObject({ label: 'Lamp', light: { lightType: 'point' } })
    expect(itemOf(record.primitiveItemIds[0]!)).toMatchObject({
      source: { shape: 'sphere' },
      model: { surface: { color: '#ff0000' } },
    })
    // A function, because the settings are read once after the edit and again after the undo.
    const scene3d = () => CurrentProjectStore.getState().currentProject!.metadata.scene3d
    expect(scene3d()).toEqual({ ambientOcclusion: { intensity: 1.5 }, toneMapping: 'aces' })
    // One undo has to take back the items and the project settings together: the three layers of
    // the set-up remain and scene3d is gone.
    stepEditorHistory('undo')
    expect(ItemsStore.getState().items).toHaveLength(3)
    expect(scene3d()).toBeUndefined()
  })

  it('frames layers and hangs the camera on a null', async () => {
    const { record } = await edit3D({ type: 'add_camera' })
    const [cameraItemId] = record.cameraItemIds
    // The camera comes from an earlier run, as the operations need its id. Both operations go in
    // one batch: the first aims the camera, the second gives it a parent.
    const framed = await edit3D(
      { type: 'frame_camera', cameraItemId, itemIds: ['card'], frame: 30, from: 'above' },
      { type: 'add_orbit_null', cameraItemId },
    )
    expect(framed.details?.[0]).toBe(`Frame 1 layer with camera ${cameraItemId} at frame 30`)
    expect(framed.record).toMatchObject({ framed: 1, orbitNullItemIds: [expect.any(String)] })
    const [orbitId] = framed.record.orbitNullItemIds
    // The null is the parent and the camera its child, so moving the null carries the camera
    // along.
    expect(itemOf(cameraItemId!).transformParent?.parentItemId).toBe(orbitId)
  })

  it('gives a composition settings of its own on top of those of the project', async () => {
    const composition = { id: 'inner', name: 'Inner', items: [], tracks: [] } as unknown as Composition
    CompositionsStore.getState().setCompositions([composition])
    // Goes to the project, since no compositionId is given. The composition below starts from
    // these settings.
    await edit3D({ type: 'set_scene', bloom: { intensity: 2 }, environment: { preset: 'sunset' } })
    const environment = { background: 'visible' }
    await edit3D({
      type: 'set_scene',
      compositionId: 'inner',
      bloom: null,
      shadowQuality: 'high',
      environment,
    })
    const { scene3d } = CompositionsStore.getState().getComposition('inner')!
    // The sunset comes from the project and the background from the call. Bloom is null because
    // the call turned it off. Ambient occlusion is null although nobody sent it: a composition
    // stores null for either effect when the merged settings lack it, so that a later change of
    // the project does not turn it on here.
    const expected: Scene3DSettings = {
      bloom: null,
      ambientOcclusion: null,
      shadowQuality: 'high',
      environment: { source: { kind: 'preset', preset: 'sunset' }, background: 'visible' },
    }
    expect(scene3d).toEqual(expected)
  })

  it('is told back as the camera sees it', async () => {
    // The light lasts 10 frames and is expected to be out at frame 30, which is the frame of the
    // report.
    const { record } = await edit3D(
      { type: 'add_camera', preset: 50, depthOfField: true, aperture: 100 },
      { type: 'add_light', lightType: 'point', position: [10, -20, -300], durationFrames: 10 },
      { type: 'set_material', itemIds: ['card'], diffuse: 80 },
    )
    const [cameraId, lightId] = [record.cameraItemIds[0]!, record.lightItemIds[0]!]
    const itemIds = ['card', 'flat', cameraId, lightId]
    const { data } = await startRun().call('inspect_finishing', { itemIds, atFrame: 30 })
    const { clips, scene3D } = data as { clips: Record<string, object>[]; scene3D: object }
    // Relies on the clips coming back in the order of itemIds.
    const [card, flat, camera, light] = clips
    expect(scene3D).toMatchObject({ route: 'pass', activeCameraId: cameraId, cameras: 1, lights: 0 })
    expect(flat).not.toHaveProperty('in3D')
    // A 50 mm lens on a film 36 mm wide, over a canvas 1920 pixels wide: about 2666.667.
    const zoom = (1920 * 50) / 36
    // The card lies 300 behind the plane where sizes are true, so its 400 pixels shrink to 400 *
    // 2666.667 / 2966.667, about 359.55.
    const [width, depth] = [(400 * zoom) / (zoom + 300), zoom + 300]
    // The bounds are taken out because their width is compared with a tolerance, while the rest
    // has to match exactly.
    const { bounds, ...place } = card!.in3D as { bounds: { width: number } }
    expect(bounds.width).toBeCloseTo(width, 1)
    // Rounded to three decimals here as well, since the report does the same to its numbers.
    expect(place).toMatchObject({ depth: Math.round(depth * 1000) / 1000, material: { diffuse: 80 } })
    expect(camera).toMatchObject({
      camera: { focalLengthMm: 50, active: true, depthOfField: { aperture: 100 } },
    })
    // There is no direction, as only a shining light has one, and the position is the one given to
    // add_light.
    expect(light!.light).toEqual({
      lightType: 'point',
      autoOrient: 'point-of-interest',
      position: [10, -20, -300],
      lighting: false,
    })
  })

  it('shows compositions, and nothing else, on the screen of a model', async () => {
    const screen = makeLayer('screen', {}, { type: 'composition', compositionId: 'demo' })
    const phone = makeLayer('phone', {}, { type: 'model', source: { kind: 'gltf', mediaId: 'phone' } })
    fillTimeline({ items: [screen, phone, makeLayer('flat', {})] })
    // The same call with another source layer, so the type of that layer alone decides between
    // refusal and success.
    const show = (baseColorFrom: string) =>
      edit3D({ type: 'set_model', itemId: 'phone', materials: { Glass: { baseColorFrom } } })
    expect((await show('flat')).data).toMatchObject({
      errors: [{ code: 'screen_not_composition', pointer: '/operations/0/materials/Glass/baseColorFrom' }],
    })
    expect(await show('screen')).toMatchObject({ status: 'success' })
    expect(itemOf('phone').model?.materials).toEqual({ Glass: { baseColorFrom: 'screen' } })
  })

  it('changes a camera that the person moved only when told to', async () => {
    const { record } = await edit3D({ type: 'add_camera', position: [0, 0, -900] })
    const itemId = record.cameraItemIds[0]!
    const { transform } = itemOf(itemId)
    // A move made outside of a run counts as one by the person, and x is then theirs.
    updateItem(itemId, { transform: { ...transform!, x: 50 } })
    const operations = [{ type: 'set_camera', itemId, name: 'Wide', position: [80, 0, -900] }]
    // The name alone would be allowed, but the batch is refused as a whole and x stays at 50.
    expect(await callEdit3D({ operations })).toMatchObject({ status: 'invalid' })
    expect(itemOf(itemId).transform?.x).toBe(50)
    expect(await callEdit3D({ operations, override: true })).toMatchObject({ status: 'success' })
    expect(itemOf(itemId)).toMatchObject({ label: 'Wide', transform: { x: 80 } })
  })

  // The pointers name operation 1 because a valid add_camera comes first as operation 0. In the
  // last case the title is a text and passes, so the pointer names the second layer, at index 1.
  it.each<[code: string, pointer: string, operation: object]>([
    ['not_found', '/operations/1/itemId', { type: 'set_light', itemId: 'gone', intensity: 50 }],
    ['not_a_light', '/operations/1/itemId', { type: 'set_light', itemId: 'card', intensity: 50 }],
    ['not_a_camera', '/operations/1/cameraItemId', { type: 'add_orbit_null', cameraItemId: 'card' }],
    ['not_3d_capable', '/operations/1/focusOn', { type: 'add_camera', focusOn: 'flat' }],
    ['not_found', '/operations/1/compositionId', { type: 'set_scene', compositionId: 'gone', exposure: 1 }],
    ['not_a_model', '/operations/1/itemId', { type: 'set_model', itemId: 'card', segments: 20 }],
    ['not_found', '/operations/1/assetId', { type: 'add_model', assetId: 'gone' }],
    [
      ...['per_character_needs_text', '/operations/1/itemIds/1'],
      { type: 'set_geometry', itemIds: ['title', 'flat'], perCharacter3D: true },
    ] as [string, string, Scene3DOperation],
  ])('refuses as %s at %s and changes nothing', async (code, pointer, operation) => {
    const { items } = ItemsStore.getState()
    const { status, data } = await edit3D({ type: 'add_camera' }, operation)
    expect(status).toBe('invalid')
    expect(data).toMatchObject({ errors: [{ code, pointer }] })
    // Compares identity and not content: the valid add_camera before the refused operation must
    // not have written to the store either.
    expect(ItemsStore.getState().items).toBe(items)
  })
})
