/*
 * Turns wishes for a generation into a request with its price, or into a list of what stands in
 * the way. buildGenerationRequest lays the checked values over the model's defaults and prices the
 * result only when no issue was found. plannedCredits estimates earlier and without checks, from a
 * wanted length in seconds. The issue helpers yield sentences with the field they belong to, which
 * tellGenerationIssues joins into one text.
 */
import { defaultGenerationParams, generationCredits, validateGenerationParams } from './generation-params'
import type {
  GenerationInput,
  GenerationIssue,
  GenerationModel,
  GenerationRequest,
  GenerationSetting,
  SettingValue,
} from './records'

/** The setting by which some models make several outputs at once. */
const OUTPUT_COUNT = 'count'

interface WantedGeneration {
  prompt?: string
  /**
   * Not checked yet, so any type may come in.
   */
  params: Readonly<Record<string, unknown>>
  /** Files of each input. */
  inputs: Readonly<Record<string, number>>
}

/** The request with its price, or what is wrong with it: first the prompt, then settings, then files. */
export function buildGenerationRequest(
  model: GenerationModel,
  { prompt: text = '', params: wanted, inputs }: WantedGeneration,
): { request: GenerationRequest; credits: number } | { issues: GenerationIssue[] } {
  const prompt = text.trim()
  const issues: GenerationIssue[] = [...promptIssues(model, prompt)]
  const params = defaultGenerationParams(model.params)
  // Goes on after a wrong value, so the person learns of all issues at once.
  for (const [key, value] of Object.entries(wanted)) {
    const setting = model.params.find((known) => known.key === key)
    const checked = setting ? validateGenerationParams(setting, value) : unknownSetting(model)
    if ('issue' in checked) issues.push({ field: key, message: checked.issue })
    else params[key] = checked.value
  }
  issues.push(...model.inputs.flatMap((input) => [...inputIssues(model, input, inputs)]))
  if (issues.length > 0) return { issues }
  // Done after the checks, so a wrong value is reported even for a setting that files make
  // irrelevant, and before pricing, so dropped settings cannot affect the price.
  if (Object.values(inputs).some((files) => files > 0)) {
    for (const { key, ignoredWithInputs } of model.params) if (ignoredWithInputs) delete params[key]
  }
  const outputCount = Number(params[OUTPUT_COUNT] ?? 1)
  // An empty prompt is left out of the request altogether.
  return {
    request: { modelId: model.id, ...(prompt && { prompt }), params },
    credits: generationCredits(model.pricing, { params, prompt, inputs, outputCount }),
  }
}

/** What a planned request will cost, before its files are chosen; it is to last so many seconds. */
export function plannedCredits(
  { params: settings, pricing }: GenerationModel,
  {
    prompt,
    params: wanted,
    seconds,
  }: { prompt: string; params: Record<string, SettingValue>; seconds: number },
): number {
  const length = settings.find(({ key }) => key === (pricing.durationParam ?? 'duration'))
  // Later entries win: a length the caller gave beats the one derived from the seconds, which
  // beats the default.
  const params = {
    ...defaultGenerationParams(settings),
    ...(length && { [length.key]: lengthFor(length, seconds) }),
    ...wanted,
  }
  return generationCredits(pricing, {
    params,
    prompt,
    inputs: {},
    outputCount: Number(params[OUTPUT_COUNT] ?? 1),
  })
}

/** The shortest length of a model that lasts as long, else its longest. */
function lengthFor(setting: GenerationSetting, seconds: number): SettingValue {
  if (setting.type === 'boolean') return seconds
  // With a range from 1 to 10, 6.2 seconds become 7 and 60 become 10.
  if (setting.type !== 'choice') return Math.min(setting.max, Math.max(setting.min, Math.ceil(seconds)))
  // Compared as numbers, since '10' would come before '5' as text. Mapping makes a new array, so
  // sorting leaves the model's options in their order.
  const lengths = setting.options.map(({ value }) => value).sort((a, b) => Number(a) - Number(b))
  // Of 5 and 10, 6 seconds take 10, and so do 60; without options the seconds themselves are
  // returned.
  return lengths.find((length) => Number(length) >= seconds) ?? lengths.at(-1) ?? seconds
}

/**
 * Gives for example `steps: Use a value from 1 to 10. prompt: Describe what to make.`
 */
export function tellGenerationIssues(issues: readonly GenerationIssue[]): string {
  return issues.map(({ field, message }) => `${field}: ${message}`).join(' ')
}

/** As sentences name it. */
export function inputName({ label, key }: GenerationInput): string {
  // Without a label, `startFrame` becomes `start frame`.
  return (label ?? key.replace(/([a-z])([A-Z])/g, '$1 $2')).toLowerCase()
}

/**
 * Yields one issue at most. A prompt is required unless the rules say false, and a model without
 * rules accepts only an empty one.
 */
function* promptIssues({ prompt: rules, name }: GenerationModel, prompt: string): Generator<GenerationIssue> {
  const field = 'prompt'
  if (!rules) {
    if (prompt) yield { field, message: `${name} takes no prompt.` }
  } else if (!prompt) {
    if (rules.required !== false) yield { field, message: 'Describe what to make.' }
  } else if (prompt.length > rules.maxLength) {
    yield { field, message: `Use at most ${rules.maxLength} characters.` }
  }
}

function* inputIssues(
  { inputs, name }: GenerationModel,
  input: GenerationInput,
  given: WantedGeneration['inputs'],
): Generator<GenerationIssue> {
  const { key: field, max, required, requires } = input
  const files = given[field] ?? 0
  // An input without files is fine unless required, and what it requires itself no longer matters.
  if (files === 0) {
    if (required) yield { field, message: `${name} needs a file as its ${inputName(input)}.` }
    return
  }
  if (files > max) yield { field, message: `Attach at most ${max}.` }
  // Can come on top of the issue about too many files.
  if (requires && !given[requires]) {
    const other = inputs.find(({ key }) => key === requires)
    yield { field, message: `It also needs the ${other ? inputName(other) : requires}.` }
  }
}

function unknownSetting({ name, params }: GenerationModel): { issue: string } {
  const keys = params.map(({ key }) => key).join(', ')
  return { issue: `${name} has no such setting. Use one of: ${keys || 'none'}.` }
}
