/**
 * Words the preview and its on-canvas tools, including the messages shown when a tool can't act.
 * Several state a rule: an animated path lets points move but not be added or removed, and a
 * motion sketch needs X and Y without keyframes of their own. `blocked` separates a locked track
 * from a layer moved by an expression or link. Compass keys in `effectWindow` mean screen sides,
 * so `east` is the right edge. `source` holds the commands and `sourceEdit` the past-tense
 * confirmations, with inserting and overwriting kept distinct. The zoom texts wrap a finished
 * label: "Ajustar" gives "Zoom: Ajustar".
 */
export default {
  preview: {
    behind: 'Se está cargando la imagen',
    zoom: {
      auto: 'Ajustar',
      tooltip: 'Zoom: {{label}}',
      ariaLabel: 'Zoom de la vista previa: {{label}}',
    },
    liquify: {
      brush: 'Pincel de licuar',
      full: 'Este efecto no admite más trazos. Añade otro Liquify para seguir pintando.',
    },
    meshWarp: {
      point: 'Fila {{row}}, columna {{column}}',
    },
    motionSketch: {
      separated: 'X e Y tienen fotogramas clave propios. Bórralos para grabar una trayectoria.',
      tooShort: 'No se grabó nada. Sigue arrastrando mientras se reproduce.',
      start: 'Trazar movimiento',
      hint: 'Arrastra la capa durante la reproducción para grabar su trayectoria.',
    },
    graphicParts: {
      typeWords: 'Palabras',
      leave: 'Salir de las partes',
    },
    captions: {
      safeTop: 'seguro arriba',
      safeBottom: 'seguro abajo',
      applyToProject: 'Aplicar la posición a todo el proyecto',
      applyToProjectLabel: 'Aplicar la posición de los subtítulos a todo el proyecto',
    },
    motionPath: {
      key: 'Posición en el fotograma {{frame}}',
      tangent: 'Curva en el fotograma {{frame}}',
    },
    path: {
      edit: 'Puntos del trazado',
      draw: 'Dibujar una forma',
      drawHint: 'Haz clic para colocar puntos. Haz clic en el primero para cerrar la forma.',
      topology: 'El trazado está animado: sus puntos se pueden mover, pero no añadir ni quitar.',
      frame:
        'El trazado está animado y no admite un fotograma clave aquí. Lleva el cabezal dentro del clip, fuera de las transiciones.',
    },
    pointOfInterest: 'Punto de interés',
    puppet: {
      addPin: 'Añadir un pin',
      pin: 'Pin {{number}}',
    },
    effectWindow: {
      center: 'Centro de la ventana',
      rotation: 'Girar la ventana',
      east: 'Borde derecho',
      west: 'Borde izquierdo',
      north: 'Borde superior',
      south: 'Borde inferior',
    },
    trim: {
      in: 'ENTRADA',
      out: 'SALIDA',
    },
    blocked: {
      trackLocked: 'La pista de esta capa está bloqueada',
      driven: 'Una expresión o un vínculo mueve esta capa',
    },
    source: {
      label: 'Monitor de origen',
      open: 'Abrir en el monitor de origen',
      range: 'Duración marcada',
      insert: 'Insertar en el cabezal',
      overwrite: 'Sobrescribir en el cabezal',
    },
    sourceEdit: {
      inserted: 'Clip insertado',
      overwritten: 'Clip sobrescrito',
    },
    scopes: {
      title: 'Instrumentos',
      close: 'Cerrar instrumentos',
    },
  },
}
