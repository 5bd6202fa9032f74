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

/** What the sandbox has of plain JavaScript. */
export const SCRIPT_NAMES: ReadonlySet<string> = new Set([
  ...[
    'Array',
    'BigInt',
    'Boolean',
    'Function',
    'Infinity',
    'Iterator',
    'JSON',
    'Map',
    'Math',
    'NaN',
    'Number',
  ],
  ...['Object', 'Proxy', 'Reflect', 'RegExp', 'Set', 'String', 'Symbol', 'undefined', 'WeakMap', 'WeakSet'],
  ...['AggregateError', 'Error', 'EvalError', 'InternalError', 'RangeError', 'ReferenceError'],
  ...['SyntaxError', 'TypeError', 'URIError'],
  ...['ArrayBuffer', 'SharedArrayBuffer', 'DataView', 'BigInt64Array', 'BigUint64Array', 'Float16Array'],
  ...['Float32Array', 'Float64Array', 'Int8Array', 'Int16Array', 'Int32Array', 'Uint8Array'],
  ...['Uint8ClampedArray', 'Uint16Array', 'Uint32Array'],
  ...['decodeURI', 'decodeURIComponent', 'encodeURI', 'encodeURIComponent', 'escape', 'unescape'],
  ...['eval', 'isFinite', 'isNaN', 'parseFloat', 'parseInt'],
])
