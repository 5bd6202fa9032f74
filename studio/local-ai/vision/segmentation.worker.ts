import { answerRequests } from '@/storage/workers/answer-requests'
import { loadOnce } from '../models/load-once'
import type { ModelLoadReport } from '../models/model-worker'
import { encodeFrameAt, followObject, openPickedClip } from './follow-object'
import type { PickedFrame, SegmentationAnswer, SegmentationRequest } from './segmentation-messages'
import { SegmentationModel } from './segmentation-model'

const loadModel = loadOnce(SegmentationModel.load)
/** The frame that was last picked on; the next pick is mostly on the same. */
let latest: { key: string; encoded: ReturnType<SegmentationModel['encode']> } | null = null

answerRequests<SegmentationRequest, SegmentationAnswer | ModelLoadReport>(
  'SegmentationWorker',
  async (request, task) => {
    const model = await loadModel(task.answer)
    const sendMasks = (masks: { logits: Float32Array; score: number }[]) =>
      task.answer({
        type: 'masks',
        side: model.constants.gridSize,
        masks: masks.map(({ logits, score }) => ({ logits, score })),
      })
    switch (request.op) {
      case 'frame':
        await encodedFrame(model, request.frame)
        task.answer({ type: 'frame' })
        return
      case 'box':
        sendMasks([await model.box(await encodedFrame(model, request.frame), request.box)])
        return
      case 'candidates':
        sendMasks(await model.candidates(await encodedFrame(model, request.frame), request.point))
        return
      case 'propagate':
        await followObject(model, request.file, request.work, task)
    }
  },
)

function encodedFrame(model: SegmentationModel, frame: PickedFrame): ReturnType<SegmentationModel['encode']> {
  const key = `${frame.fileNumber}:${frame.seconds}`
  if (latest?.key === key) return latest.encoded
  const encoded = encodePickedFrame(model, frame)
  latest = { key, encoded }
  encoded.catch(() => {
    if (latest?.encoded === encoded) latest = null
  })
  return encoded
}

async function encodePickedFrame(model: SegmentationModel, { file, seconds }: PickedFrame) {
  const clip = await openPickedClip(file)
  try {
    return await encodeFrameAt(model, clip, seconds)
  } finally {
    clip.dispose()
  }
}
