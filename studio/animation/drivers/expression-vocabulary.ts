/** The names of the expression language; a script's own names may hide them. */
export const EXPRESSION_NAMES: ReadonlySet<string> = new Set([
  ...['time', 'frame', 'value', 'index', 'textIndex', 'textTotal', 'selectorValue'],
  ...['thisLayer', 'thisComp', 'thisProperty', 'comp', 'prop', 'effect', 'audioLevel'],
  ...['inPoint', 'outPoint', 'startTime', 'width', 'height', 'name', 'hasParent', 'parent', 'transform'],
  ...['marker', 'text', 'position', 'scale', 'rotation', 'opacity', 'anchorPoint'],
  ...['xRotation', 'yRotation', 'zRotation', 'orientation', 'pointOfInterest'],
  ...['cameraOption', 'lightOption', 'toComp', 'fromComp', 'toWorld', 'fromWorld', 'toCompVec'],
  ...['velocity', 'speed', 'numKeys', 'key', 'nearestKey', 'valueAtTime', 'velocityAtTime', 'speedAtTime'],
  ...['loopIn', 'loopOut', 'loopInDuration', 'loopOutDuration', 'wiggle', 'smooth', 'posterizeTime'],
  ...['linear', 'ease', 'easeIn', 'easeOut', 'clamp', 'lerp', 'add', 'sub', 'mul', 'div'],
  ...['length', 'normalize', 'dot', 'cross', 'lookAt', 'degreesToRadians', 'radiansToDegrees'],
  ...['random', 'gaussRandom', 'seedRandom', 'noise', 'timeToFrames', 'framesToTime'],
])

/** What is left of plain JavaScript in the sandbox. */
export const SCRIPT_NAMES: ReadonlySet<string> = new Set([
  ...['Array', 'ArrayBuffer', 'BigInt', 'Boolean', 'Error', 'Function', 'Infinity', 'JSON', 'Map', 'Math'],
  ...['NaN', 'Number', 'Object', 'Proxy', 'RangeError', 'Reflect', 'RegExp', 'Set', 'String', 'Symbol'],
  ...['SyntaxError', 'TypeError', 'WeakMap', 'WeakSet', 'undefined', 'arguments'],
  ...['decodeURI', 'decodeURIComponent', 'encodeURI', 'encodeURIComponent', 'isFinite', 'isNaN'],
  ...['parseFloat', 'parseInt', 'eval', 'escape', 'unescape'],
])
