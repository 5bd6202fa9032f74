/*
 * Connects the worker to the picture comparison: `answerWithModel` gets the loader and a function
 * that turns a request into a verdict.
 */
import { answerWithModel } from '../models/answer-with-model'
import type { VerdictAnswer, VerifyRequest } from './before-after'
import { type BeforeAfterModel, loadBeforeAfterModel } from './before-after-model'

answerWithModel<BeforeAfterModel, VerifyRequest, VerdictAnswer>(
  'BeforeAfterVerify',
  loadBeforeAfterModel,
  async (compare, { before, after, question }) => ({
    type: 'verdict',
    text: await compare(before, after, question),
  }),
)
