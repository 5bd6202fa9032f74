/*
 * Runs the whole shader library on a real GPU device: the entries are put into the shared registry
 * under their own ids, then compiled one by one. Transitions are also admitted and drawn between a
 * red and a blue picture.
 */
import { afterAll, expect, it } from 'vitest'
import { pixelAt, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { TransitionPipeline } from '../transitions/transition-pipeline'
import { getCustomShader, syncCustomShaders } from './custom-shaders'
import { ShaderAdmission } from './shader-admission'
import { compileShader } from './shader-compile'
import { loadShaderLibrary, shaderFromLibraryEntry } from './shader-library'

// The registry outlives the test, so it is emptied again.
afterAll(() => syncCustomShaders([]))

it('compiles every shader, and runs each transition from one clip to the other', async () => {
  const library = await loadShaderLibrary()
  syncCustomShaders(library.map((entry) => shaderFromLibraryEntry(entry, entry.id)))
  const device = await testDevice()
  const pipeline = TransitionPipeline.create(device)!
  const [red, blue] = [testCanvas('#ff0000'), testCanvas('#0000ff')]
  const { width, height } = TEST_SIZE
  for (const { id, kind } of library) {
    const shader = getCustomShader(id)!
    expect(await compileShader(device, shader.custom), id).toHaveProperty('program')
    if (kind !== 'transition') continue
    await ShaderAdmission.forDevice(device).admit(shader, width, height, 'preview')
    // At 0 the first clip must show unmixed, at 1 the second.
    for (const [progress, color] of [
      [0, [255, 0, 0, 255]],
      [1, [0, 0, 255, 255]],
    ] as const) {
      // Three columns are read, so a remnant of the other clip at one of them fails the test.
      const drawn = pipeline.render(`shader-${id}`, red, blue, progress, width, height, undefined, {})!
      for (const x of [0, 32, 63]) expect(pixelAt(drawn, x, 18), `${id} at ${progress}`).toEqual(color)
    }
  }
  pipeline.destroy()
})
