import { answerWithModel } from '../models/answer-with-model'
import { type BeforeAfterModel, loadBeforeAfterModel } from './before-after-model'
import type { VerdictAnswer, VerifyRequest } from './verify-edit'

answerWithModel<BeforeAfterModel, VerifyRequest, VerdictAnswer>(
  'BeforeAfterVerify',
  loadBeforeAfterModel,
  async (compare, { before, after }) => ({ type: 'verdict', text: await compare(before, after) }),
)
