/**
 * Spanish texts for writing a request to the agent, for quick tools that work without one and for
 * the run modes. The chips put options on a request: choose asks for a value, and change shows the
 * one that is set, so "Idioma" and "Inglés" give "Idioma: Inglés. Cambiar". The script chip has
 * its own change text with the label built in and needs only a value. noAgent words the lack of an
 * agent differently for desktop and web, because on the web the user is pointed to the desktop
 * app.
 */
export const composer = {
  add: 'Añadir una opción',
  settings: 'Opciones',
  chips: {
    label: 'Opciones de esta petición',
    change: '{{label}}: {{value}}. Cambiar',
    remove: 'Quitar {{label}}',
    choose: {
      length: 'Elige una duración',
      frame: 'Elige un formato',
      language: 'Elige un idioma',
      avatar: 'Elige un presentador',
      voice: 'Elige una voz',
      look: 'Elige un estilo de subtítulos',
      blueprint: 'Elige una plantilla',
      workflow: 'Elige un flujo de trabajo',
      series: 'Elige una serie',
    },
    about: 'Aprox. {{length}}',
    original: 'Original',
    originalHint: 'Conserva el formato de tu material',
    series: 'Partir de una serie',
    script: {
      label: 'Guion',
      agent: 'Lo escribe el agente',
      agentHint: 'A partir de lo que pidas',
      mine: 'Lo escribo yo',
      mineHint: 'El presentador dice tus palabras tal cual',
      change: 'Guion: {{value}}. Cambiar',
    },
  },
  sends: 'Se envía esto',
  sendsTo: 'Esto se envía a {{agent}} en modo {{mode}}',
  blueprintsLabel: 'Plantillas para empezar',
  workflows: 'Flujos de trabajo',
  allWorkflows: 'Todos los flujos de trabajo',
  noAgent: {
    desktop: 'Aún no hay ningún agente configurado en este equipo.',
    web: 'Los agentes funcionan en la app de escritorio.',
    guide: 'Configurar un agente',
    check: 'Volver a comprobar',
    checking: 'Comprobando…',
    quickHint: 'Las herramientas rápidas funcionan sin agente.',
    useQuick: 'Usar herramientas rápidas',
  },
}

/**
 * The six tool keys come back in running and done, so one key leads from a tool's title to its
 * progress and its result: captions goes from "Subtítulos" through "Añadiendo subtítulos…" to "Los
 * subtítulos están en su sitio." A new tool therefore needs an entry in all three groups. Two
 * groups are not complete by design of their keys: blank has no run text, and notes covers only
 * captions, transcribe and voiceover, so a lookup there has to allow for no result. priced joins a
 * label and a price with a dot, and stopped needs a reason to end its sentence.
 */
export const quickTools = {
  heading: 'Herramientas rápidas',
  intro: 'Una tarea, hecha al momento. Sin escribir ninguna petición.',
  introNoAgent: 'Una tarea, hecha al momento. Funcionan sin agente.',
  label: 'Herramientas rápidas',
  tools: {
    blank: {
      title: 'Proyecto en blanco',
      description: 'Una línea de tiempo vacía en el formato que elijas.',
    },
    captions: {
      title: 'Subtítulos',
      description: 'Muestra en el video lo que se dice.',
      run: 'Añadir subtítulos',
    },
    transcribe: {
      title: 'Transcripción',
      description: 'Convierte la voz en texto para editar a partir de él.',
      run: 'Transcribir',
    },
    avatar: {
      title: 'Presentador',
      description: 'Una persona en pantalla dice tu guion.',
      run: 'Crear el video',
    },
    voiceover: {
      title: 'Voz en off',
      description: 'Tu guion, leído en voz alta.',
      run: 'Crear la voz en off',
    },
    music: {
      title: 'Música',
      description: 'Un tema con el estilo y la duración que necesitas.',
      run: 'Crear el tema',
    },
  },
  priced: '{{label}} · {{price}}',
  fields: {
    settings: 'Opciones',
    runHint: 'Abre el editor y empieza de inmediato',
    dropUnsupported: 'Esto no se puede soltar aquí. Elige un archivo de video o de audio.',
    needsSpeech: 'Este archivo no sirve. Elige un archivo de video o de audio con voz.',
    chooseClip: 'Elegir un archivo',
    replaceClip: 'Elegir otro',
    presenter: 'Presentador',
    voice: 'Voz',
    chooseVoice: 'Elegir una voz',
    script: 'Guion',
    voiceoverPlaceholder: 'Escribe lo que dice la voz…',
  },
  notes: {
    captions: 'Después podrás cambiar cada palabra y el estilo.',
    transcribe: 'Elimina palabras de la transcripción para cortar el video.',
    voiceover: 'La voz en off se coloca en su propia pista.',
  },
  running: {
    blank: 'Preparando el proyecto…',
    captions: 'Añadiendo subtítulos…',
    transcribe: 'Transcribiendo…',
    avatar: 'Creando el video del presentador…',
    voiceover: 'Creando la voz en off…',
    music: 'Creando la música…',
  },
  done: {
    blank: 'El proyecto está listo.',
    captions: 'Los subtítulos están en su sitio.',
    transcribe: 'La transcripción está lista.',
    avatar: 'El video del presentador está en la línea de tiempo.',
    voiceover: 'La voz en off está en la línea de tiempo.',
    music: 'La música está en la línea de tiempo.',
  },
  stopped: 'Se detuvo antes de terminar: {{reason}}',
}

/**
 * The same keys as the English run-mode.ts, so a key added to one needs its partner in the other.
 * Full access appears under Auto only and is worded as a widening of it: the agent's own tools
 * stop asking, even for deletions, while paid steps still ask. Both long descriptions also warn
 * that undo does not cover changes made directly to files. Users decide by these sentences, so
 * they have to follow the real behavior closely.
 */
export const runMode = {
  label: 'Modo de ejecución: {{mode}}',
  heading: 'Cómo se ejecuta',
  ask: 'Preguntar',
  askDescription: 'Pregunta antes de cada edición, importación y gasto.',
  plan: 'Planificar',
  planDescription: 'Muestra el plan con los créditos que necesita. Lo lleva a cabo cuando lo apruebas.',
  auto: 'Automático',
  autoDescription:
    'Trabaja de principio a fin. Las ediciones se pueden deshacer; sigue preguntando antes de eliminar o sobrescribir tus archivos.',
  autoFullAccessDescription:
    'Trabaja de principio a fin con Acceso total: usa sus propias herramientas sin preguntar, también para eliminar.',
  footer: 'Los pasos de pago siempre se preguntan. El Acceso total está en Configuración › Agentes.',
  fullAccess: 'Acceso total',
  fullAccessSettingDescription:
    'En modo Automático, el agente usa sus propias herramientas sin preguntar, también para eliminar. Deshacer no cubre los cambios que haga directamente en los archivos. Los pasos de pago se siguen preguntando.',
  fullAccessConfirmTitle: '¿Activar el Acceso total?',
  fullAccessConfirmDescription:
    'El agente podrá ejecutar comandos, cambiar o eliminar archivos y usar la red o los servicios conectados con tu cuenta, sin preguntar. Deshacer en la línea de tiempo no cubre los cambios que haga directamente en los archivos. Los pasos de pago se siguen preguntando.',
  keepFullAccess: 'Usar también en los chats nuevos',
  fullAccessConfirm: 'Activar Acceso total',
  cancel: 'Cancelar',
  approveAndBuild: 'Aprobar y crear',
}

/**
 * Each group keeps its own top-level key, so runMode is reached directly and not through composer.
 */
export default { composer, quickTools, runMode }
