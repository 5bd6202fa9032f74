/*
 * Loads the two halves of CLIP and wraps them in functions that turn pictures or texts into
 * vectors. Both halves end in a projection to the same number of values, which is what makes a
 * text comparable with a picture. `embedInGroups` hands the inputs over in groups, and each group
 * passes through preprocessing and its model in one go.
 */
import { LOCAL_MODEL_BY_ID } from '../models/catalogue'
import type { ModelLoadReport } from '../models/model-worker'
import { configureLocalModelLoading, reportModelLoading } from '../models/verified-loading'
import { embedInGroups } from './vector-rows'

export interface ClipModel {
  embedPictures(pictures: readonly Blob[]): Promise<Float32Array[]>
  embedTexts(texts: readonly string[]): Promise<Float32Array[]>
}

/** Puts pictures and words into one space. */
export async function loadClip(post: (report: ModelLoadReport) => void): Promise<ClipModel> {
  const { library, model, options } = await configureLocalModelLoading(LOCAL_MODEL_BY_ID.clip)
  const { AutoTokenizer, AutoProcessor, RawImage } = library
  const { CLIPTextModelWithProjection, CLIPVisionModelWithProjection } = library
  const { onProgress, finish } = reportModelLoading('clip', post)
  // Only the two networks get the quantised weights and the device; tokenizer and processor load
  // with the plain options.
  const weights = { ...options, dtype: 'q8', device: 'wasm', progress_callback: onProgress } as const
  const [tokenizer, processor, textModel, visionModel] = await Promise.all([
    AutoTokenizer.from_pretrained(model, options),
    AutoProcessor.from_pretrained(model, options),
    CLIPTextModelWithProjection.from_pretrained(model, weights),
    CLIPVisionModelWithProjection.from_pretrained(model, weights),
  ])
  // Reported once all four parts are there; if one fails to load, this is not reached.
  finish('wasm')
  return {
    embedPictures: (pictures) =>
      embedInGroups(pictures, async (group) => {
        const images = await Promise.all(group.map((picture) => RawImage.fromBlob(picture)))
        const { image_embeds } = await visionModel(await processor(images))
        if (!image_embeds) throw new Error('CLIP vision model returned no image_embeds')
        // One flat array for the whole group: four pictures of 512 values give 2048 numbers.
        return image_embeds.data
      }),
    embedTexts: (texts) =>
      embedInGroups(texts, async (group) => {
        // Padding brings the texts of a group to one length, as one tensor needs; truncation cuts
        // those too long for the model.
        const { text_embeds } = await textModel(tokenizer(group, { padding: true, truncation: true }))
        if (!text_embeds) throw new Error('CLIP text model returned no text_embeds')
        return text_embeds.data
      }),
  }
}
