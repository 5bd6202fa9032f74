/*
 * Loads the sentence model for WASM and gives back a function that turns texts into vectors. Each
 * call goes through embedInGroups, which cuts the list into groups, passes them to the pipeline
 * one after the other and scales each row to unit length.
 */
import { LOCAL_MODEL_BY_ID } from '../models/catalogue'
import type { ModelLoadReport } from '../models/model-worker'
import { configureLocalModelLoading, reportModelLoading } from '../models/verified-loading'
import { embedInGroups } from './vector-rows'

export type SentenceModel = (texts: readonly string[]) => Promise<Float32Array[]>

/** Gives texts that mean the same vectors that lie close together, all of unit length. */
export async function loadSentenceModel(post: (report: ModelLoadReport) => void): Promise<SentenceModel> {
  const { library, model, options } = await configureLocalModelLoading(LOCAL_MODEL_BY_ID.minilm)
  const { onProgress, finish } = reportModelLoading('minilm', post)
  const weights = { ...options, dtype: 'q8', device: 'wasm', progress_callback: onProgress } as const
  const embed = await library.pipeline('feature-extraction', model, weights)
  finish('wasm')
  return (texts) =>
    embedInGroups(texts, async (group) => {
      // Mean pooling leaves one row a text, all rows end to end in a single array; embedInGroups
      // finds the row length by dividing by the group size.
      const { data } = await embed(group, { pooling: 'mean' })
      return data as Float32Array
    })
}
