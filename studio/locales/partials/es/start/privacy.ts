/**
 * Spanish wording for asking consent to send data and for reporting a problem. The errors, agent
 * and usage labels each pair with a description of what that category sends. These sentences are
 * promises to the user, for example that file names are left out, so they must change together
 * with what is actually sent. The report group covers a single report the user sends by hand,
 * where including the conversation text is a separate choice.
 */
export default {
  privacy: {
    prompt: {
      title: '¿Quieres ayudar a mejorar Quobrix Studio?',
      description:
        'Con tu permiso, Studio envía lo siguiente a sus creadores. Nunca envía tus medios, tus proyectos ni lo que escribes.',
      notNow: 'Ahora no',
      allowAll: 'Permitir',
    },
    errors: 'Informes de errores',
    errorsDescription: 'Qué falló y en qué parte del programa, sin nombres de archivo ni direcciones.',
    agent: 'Calidad del asistente',
    agentDescription: 'Qué herramientas usó el asistente y si funcionaron.',
    usage: 'Uso',
    usageDescription: 'Qué funciones se usan y a qué velocidad funcionan.',
    report: {
      send: 'Enviar informe',
      title: 'Informar de un problema',
      description:
        'El informe contiene los pasos de la petición fallida, sin nombres de archivos ni de personas.',
      note: '¿Qué salió mal?',
      withMessages: 'Incluir lo escrito en la conversación',
      sent: 'Gracias. El informe se ha enviado.',
      failed: 'No se pudo enviar el informe',
    },
  },
}
