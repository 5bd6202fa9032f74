/*
 * Loads the local model listed as lfm and hands back a function that turns one picture into the
 * model's raw answer. The loading options come from configureLocalModelLoading, and progress goes
 * to post by way of reportModelLoading. finish is called after loadPictureChat has resolved, so a
 * load that fails rejects without it. Later calls reuse the loaded chat with the same prompt;
 * reading the answer is left to the caller.
 */
import { LOCAL_MODEL_BY_ID, PICTURE_WEIGHTS } from '../models/catalogue'
import { halfFloatBackend } from '../models/inference-runtime'
import type { ModelLoadReport } from '../models/model-worker'
import { configureLocalModelLoading, reportModelLoading } from '../models/verified-loading'
import { loadPictureChat, PLAIN_TEXT } from './picture-chat'
import { DESCRIPTION_PROMPT } from './scene-answer'

/** Tells what a picture shows. */
export type PictureDescriber = (picture: Blob) => Promise<string>

export async function loadSceneModel(post: (report: ModelLoadReport) => void): Promise<PictureDescriber> {
  const { library, model, options, readText } = await configureLocalModelLoading(LOCAL_MODEL_BY_ID.lfm)
  const { onProgress, finish } = reportModelLoading('lfm', post)
  const device = halfFloatBackend()
  const ask = await loadPictureChat(
    library,
    model,
    {
      ...options,
      device,
      progress_callback: onProgress,
      dtype: { vision_encoder: PICTURE_WEIGHTS, embed_tokens: 'fp16', decoder_model_merged: 'q4' },
    },
    // The library leaves a template in a file of its own unread.
    {
      template: await readText('chat_template.jinja'),
      read: (processor, picture, prompt) => processor(picture, prompt, PLAIN_TEXT),
    },
  )
  finish(device)
  return (picture) => ask(picture, DESCRIPTION_PROMPT)
}
