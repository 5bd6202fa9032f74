/*
 * Times the import of foreign shader code, from loading the importer to repeated imports of each
 * request, and then asks whether the resulting shader is admitted on the GPU. A small sample is
 * imported first, so that start-up costs land in the cold time and not in the first request.
 * Requests run in order, and each adds one entry to the three lists of the answer, so equal
 * positions belong together.
 */
import type { Size } from '@/base/geometry'
import type { CustomShaderDefinition } from '@/document/records'
import { requestCachedDevice } from '@/gpu/device'
import type { ShaderReport } from '@/gpu/records'
import { compileShaderEffect } from '@/gpu/shaders/custom-shaders'
import type { ShaderImportRequest } from '@/gpu/shaders/import/records'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'

interface ImportBenchmarkRequest extends Size {
  requests: ShaderImportRequest[]
  /** Imports of each. */
  runs: number
}

/** Milliseconds; both 0 without a run. */
interface Times {
  median: number
  slowest: number
}

type Admission = Pick<ShaderReport, 'state' | 'code' | 'warnings' | 'predictedMs'>

interface ImportBenchmark {
  chunkMs: number
  /** The first import with all that it loads, less what was spent translating. */
  coldMs: number
  importMs: Times[]
  translateMs: Times[]
  admitted: Admission[]
}

const SAMPLE = `uniform float amount;
void main() {
  gl_FragColor = vec4(vec3(amount), 1.0);
}`

/** Times how code from elsewhere becomes a shader, and tries what came of it. */
export async function benchmarkShaderImport(request: ImportBenchmarkRequest): Promise<ImportBenchmark> {
  const { requests, runs, width, height } = request
  const startedAt = performance.now()
  // Loaded here and not at the top, so that loading can be timed. If the module was already
  // loaded, the time is close to nothing.
  const { importShaderSource } = await import('@/gpu/shaders/import/import-shader')
  const chunkMs = performance.now() - startedAt
  const canvas = requests[0]?.canvas ?? { width, height }
  const sample = await importShaderSource({ dialect: 'glsl', source: SAMPLE, canvas })
  // Counted from before the module was loaded, so it includes the chunk time. A failed sample
  // doesn't stop the benchmark; then nothing is subtracted.
  const coldMs = performance.now() - startedAt - (sample.ok ? sample.report.translateMs : 0)

  const answer: ImportBenchmark = { chunkMs, coldMs, importMs: [], translateMs: [], admitted: [] }
  for (const [index, entry] of requests.entries()) {
    const wall: number[] = []
    const translating: number[] = []
    let definition: CustomShaderDefinition | null = null
    for (let run = 0; run < runs; run++) {
      const runStart = performance.now()
      const imported = await importShaderSource(entry)
      wall.push(performance.now() - runStart)
      // One failed import ends the whole benchmark, and the message tells which request it was.
      if (!imported.ok) throw new Error(`${entry.dialect} ${index}: ${JSON.stringify(imported.issues)}`)
      translating.push(imported.report.translateMs)
      // The id depends on the request alone, such as s_bench00003 for index 3. Each run replaces
      // the definition, so the last one is admitted.
      definition = { ...imported.definition, id: `s_bench${String(index).padStart(5, '0')}` }
    }
    answer.importMs.push(summaryOf(wall))
    answer.translateMs.push(summaryOf(translating))
    answer.admitted.push(await admit(definition, request))
  }
  return answer
}

async function admit(definition: CustomShaderDefinition | null, { width, height }: Size): Promise<Admission> {
  // Without a definition, as after 0 runs, no device is requested and the answer is the same as
  // without a GPU.
  const device = definition && (await requestCachedDevice())
  if (!device) return { state: 'error', code: 'gpu_required', warnings: [] }
  const shader = compileShaderEffect(definition)
  const report = await ShaderAdmission.forDevice(device).admit(shader, width, height, 'export')
  const { state, code, warnings, predictedMs } = report
  // Missing fields are left out instead of being set to undefined.
  return { state, warnings, ...(code && { code }), ...(predictedMs !== undefined && { predictedMs }) }
}

function summaryOf(times: readonly number[]): Times {
  // Sorts a copy, so the caller's list keeps its order. Of an even number the upper middle counts:
  // 4, 1, 3, 2 gives a median of 3.
  const sorted = times.toSorted((a, b) => a - b)
  return { median: sorted[Math.floor(sorted.length / 2)] ?? 0, slowest: sorted.at(-1) ?? 0 }
}
