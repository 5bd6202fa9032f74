/**
 * Spanish wording for choosing how much the agent may do without asking. Ask, plan and auto each
 * have a name and a description, and auto has a second description for when full access is on,
 * because deletion then no longer asks first. The {{mode}} in label takes one of the names, giving
 * "Modo de ejecución: Planificar". Paid steps are said to ask in every mode, a statement repeated
 * in the footer, the setting and the confirmation, so the three must stay in agreement.
 */
export default {
  runMode: {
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
  },
}
