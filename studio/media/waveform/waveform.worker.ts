import { answerRequests } from '../workers/answer-requests'
import { decodePeaks } from './decode-peaks'
import type { PeakAnswer, PeakRequest } from './peak-messages'

answerRequests<PeakRequest, PeakAnswer>('WaveformWorker', async (request, { isWanted, answer }) => {
  let reported = 0
  const sound = await decodePeaks(request, isWanted, (percent) => {
    if (percent <= reported) return
    reported = percent
    answer({ percent })
  })
  if (sound) answer({ sound }, [sound.peaks.buffer])
})
