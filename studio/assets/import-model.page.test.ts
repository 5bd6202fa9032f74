/*
 * Runs the model and panorama readers in real workers, each with one small file built in memory.
 */
import { expect, it } from 'vitest'
import { readEnvironmentFileInWorker } from './environment'
import { packModelForImport } from './import-model'
import { triangleGlb } from './model-fixture'

it('reads a model and refuses a damaged one off the page', async () => {
  const glb = triangleGlb()
  const read = await packModelForImport(new File([glb as BlobPart], 'sail.glb'))
  expect(read).toMatchObject({ ok: true, glb, metadata: { triangles: 1 } })
  // The refusal arrives as a value; the promise does not reject.
  expect(await packModelForImport(new File(['no model'], 'sail.glb'))).toMatchObject({
    ok: false,
    code: 'malformed',
  })
})

it('reads a panorama off the page', async () => {
  const header = new TextEncoder().encode('#?RADIANCE\n\n-Y 1 +X 1\n')
  // The four bytes are one RGBE pixel: 128 / 256 × 2 ** (129 − 128) = 1, hence the peak of 1.
  const reading = await readEnvironmentFileInWorker(new Uint8Array([...header, 128, 128, 128, 129]))
  expect(reading).toMatchObject({ ok: true, metadata: { format: 'hdr', peak: 1 } })
})
