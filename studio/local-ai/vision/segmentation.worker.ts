import { answerRequests } from '@/media/workers/answer-requests'
import { inferenceBackend } from '../models/inference-runtime'
import type { ModelLoadReport } from '../models/model-worker'
import { encodeFrameAt, followObject, openPickedClip } from './follow-object'
import type { SegmentationAnswer, SegmentationRequest } from './segmentation-messages'
import { SegmentationModel } from './segmentation-model'

let loading: Promise<SegmentationModel> | null = null
/** The one that boxes and clicks are about. */
let current: ReturnType<SegmentationModel['encode']> | null = null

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
        current = encodePickedFrame(model, request.file, request.seconds)
        await current
        task.answer({ type: 'frame' })
        return
      case 'box':
        sendMasks([await model.box(await pickedFrame(), request.box)])
        return
      case 'candidates':
        sendMasks(await model.candidates(await pickedFrame(), request.point))
        return
      case 'propagate':
        await followObject(model, request.file, request.work, task)
    }
  },
)

/** One load for everybody; a failed one is forgotten. */
function loadModel(report: (report: ModelLoadReport) => void): Promise<SegmentationModel> {
  loading ??= SegmentationModel.load((received, total, fromCache) =>
    report({ type: 'model-download', received, total, fromCache }),
  ).then(
    (model) => {
      report({ type: 'model-ready', backend: inferenceBackend() })
      return model
    },
    (error) => {
      loading = null
      throw error
    },
  )
  return loading
}

async function encodePickedFrame(model: SegmentationModel, file: Blob, seconds: number) {
  const clip = await openPickedClip(file)
  try {
    return await encodeFrameAt(model, clip, seconds)
  } finally {
    clip.dispose()
  }
}

function pickedFrame() {
  if (!current) throw new Error('No frame was chosen to pick on.')
  return current
}
