import type { PretrainedModelOptions, Processor, RawImage, Tensor } from '@huggingface/transformers'
import type { TransformersLibrary } from '../speech/transformers-library'

/** Answers a question about a picture in its own words. */
export type PictureChat = (picture: Blob, question: string) => Promise<string>

interface ChatSettings {
  /** Where the model keeps it in a file that the library leaves unread. */
  template?: string
  softTokens?: number
  /** Each processor takes picture and words in an order of its own. */
  read(processor: Processor, picture: RawImage, prompt: string): Promise<{ input_ids: Tensor }>
}

/** The template brings the special tokens. */
export const PLAIN_TEXT = { add_special_tokens: false }

const LONGEST_ANSWER = 160

/** The same picture and question always get the same answer. */
export async function loadPictureChat(
  library: TransformersLibrary,
  name: string,
  options: PretrainedModelOptions,
  { template, softTokens, read }: ChatSettings,
): Promise<PictureChat> {
  const { AutoModelForImageTextToText, AutoProcessor, RawImage } = library
  const { revision, local_files_only } = options
  const processor = await AutoProcessor.from_pretrained(name, { revision, local_files_only })
  if (softTokens) Object.assign(processor.image_processor!, { max_soft_tokens: softTokens })
  const model = await AutoModelForImageTextToText.from_pretrained(name, options)
  return async (picture, question) => {
    const content = [{ type: 'image' }, { type: 'text', text: question }]
    const prompt = processor.apply_chat_template([{ role: 'user', content }] as never, {
      ...(template && { chat_template: template }),
      add_generation_prompt: true,
    })
    const inputs = await read(processor, await RawImage.fromBlob(picture), prompt as string)
    const written = await model.generate({
      ...inputs,
      max_new_tokens: LONGEST_ANSWER,
      do_sample: false,
      repetition_penalty: 1.05,
    })
    const answer = (written as { slice(...ranges: unknown[]): never }).slice(null, [
      inputs.input_ids.dims.at(-1),
      null,
    ])
    return processor.batch_decode(answer, { skip_special_tokens: true })[0] ?? ''
  }
}
