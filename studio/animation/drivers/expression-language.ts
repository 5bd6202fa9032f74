import layers from './expression-layers.js?raw'
import maths from './expression-maths.js?raw'
import prelude from './expression-prelude.js?raw'
import { exportedFunction } from './expression-sandbox'

/** The language of expressions, as `createExpressionSandbox` takes it. */
export const EXPRESSION_PRELUDE = `(host, seededRandom) =>
  ${exportedFunction(prelude)}(host, seededRandom, ${exportedFunction(maths)}(), ${exportedFunction(layers)})`
