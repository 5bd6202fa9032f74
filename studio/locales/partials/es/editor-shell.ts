/**
 * Spanish texts for the frame around the editor: keyboard shortcuts, background jobs, panels, 3D
 * scene settings and media upkeep. Several groups extend keys that other Spanish partials also
 * use, as account.tabs does in account.ts, so a shallow merge would lose the tabs listed there.
 */
const account = { tabs: { keyboard: 'Teclado' } }

/**
 * taken and replace belong to one conflict: if "Ctrl+K" is already bound to "Cortar", the text
 * reads "Ctrl+K ya pertenece a «Cortar»." and the user is offered a replacement. importFailedHint
 * names JSON as the format a shortcut file has to have.
 */
const projects = {
  settings: {
    hotkeys: {
      search: 'Buscar comandos y teclas',
      import: 'Importar ajuste…',
      importFailed: 'No se pudo importar «{{name}}»',
      importFailedHint: 'Elige un archivo con atajos de teclado en formato JSON.',
      resetAll: 'Restablecer todo',
      groups: 'Grupos',
      all: 'Todos los comandos',
      noMatches: 'Ningún comando coincide.',
      pressKey: 'Pulsa las teclas nuevas…',
      reset: 'Restablecer {{name}}',
      clear: 'Quitar las teclas de {{name}}',
      taken: '{{keys}} ya pertenece a «{{name}}».',
      replace: 'Reemplazar',
      keyboardHint:
        'Pulsa una tecla para encontrar su comando, o un modificador para ver qué hacen las teclas con él.',
      sections: {
        project: 'Proyecto',
        view: 'Vista',
        playback: 'Reproducción',
        tools: 'Herramientas y línea de tiempo',
        editing: 'Edición',
        markers: 'Marcadores e intervalo',
        keyframes: 'Fotogramas clave',
      },
    },
  },
}

/**
 * These add outcomes to the group in background-tasks.ts. readyNotAdded separates a finished
 * result from one that also reached the project, and neverReached tells the user that nothing was
 * charged.
 */
const backgroundTasks = {
  neverReached: 'Este trabajo nunca llegó a Quobrix, así que no se ha cobrado nada.',
  readyTitle: '{{title}} está listo',
  readyNotAdded: '{{title}} está listo, pero no se pudo añadir',
  keepsTrying: 'Quobrix lo sigue intentando mientras este proyecto esté abierto.',
  openProject: 'Abre su proyecto para añadirlo.',
  savedToAssets: 'Guardado en los recursos de este proyecto.',
}

/**
 * The choices under scene3d are keyed by value, so none, aces, agx and neutral each find their own
 * label. none is translated twice, as "Ninguno" and "Ninguna", to agree in gender with what it
 * describes.
 */
const editor = {
  emptyProject: { title: 'Empieza a editar', addMedia: 'Añadir medios', addText: 'Añadir texto' },
  panels: { layers: 'Capas' },
  layerTree: { empty: 'Aún no hay capas.' },
  canvasPanel: {
    controls: 'Controles',
    renameControl: 'Cambiar el nombre de {{name}}',
    scene3d: {
      title: 'Escena 3D',
      exposure: 'Exposición',
      toneMapping: { title: 'Mapeo de tonos', none: 'Ninguno', aces: 'ACES', agx: 'AgX', neutral: 'Neutro' },
      defaultLighting: { title: 'Luz', studio: 'Estudio', none: 'Ninguna' },
      shadowQuality: { title: 'Sombras', low: 'Baja', medium: 'Media', high: 'Alta' },
      bloom: {
        title: 'Resplandor',
        hint: 'Las zonas claras de la escena brillan.',
        intensity: 'Intensidad',
        threshold: 'Umbral',
        radius: 'Radio',
      },
      ambientOcclusion: {
        title: 'Oclusión',
        hint: 'Las esquinas y los puntos de contacto se oscurecen.',
        intensity: 'Intensidad',
        radius: 'Radio',
      },
    },
  },
}

/**
 * The three results share one pattern with the action's name in front: "Vaciar cachés" gives
 * "Vaciar cachés: hecho". partial covers an action that finished only some of its work.
 */
const settings = {
  maintenance: {
    title: 'Mantenimiento de medios',
    clearCaches: 'Vaciar cachés',
    clearProxies: 'Eliminar proxies',
    regenerateThumbnails: 'Rehacer miniaturas',
    success: '{{action}}: hecho',
    partial: '{{action}}: hecho en parte',
    failure: '{{action}}: ha fallado',
  },
}

const player = { outputLevel: 'Nivel de salida' }

/**
 * resetWidth names the action that puts the track header back to its usual width.
 */
const timeline = { trackHeader: { level: 'Nivel', resetWidth: 'Restablecer el ancho' } }

export default { account, projects, backgroundTasks, editor, settings, player, timeline }
