/**
 * Words the French consent prompt for sending diagnostics, and the form for reporting a problem.
 * The prompt makes promises about what is sent and what is not, and the three description texts
 * spell out what the user agrees to. A change to the data being sent therefore has to be matched
 * here. In the report form, including the conversation text is a separate choice.
 */
export default {
  privacy: {
    prompt: {
      title: 'Aider à améliorer Quobrix Studio ?',
      description:
        'Avec votre accord, Studio envoie les informations suivantes à ses concepteurs. Il n’envoie jamais vos médias, vos projets ni ce que vous écrivez.',
      notNow: 'Pas maintenant',
      allowAll: 'Autoriser',
    },
    errors: 'Rapports d’erreurs',
    errorsDescription:
      'Ce qui s’est mal passé et à quel endroit du programme, sans noms de fichiers ni adresses.',
    agent: 'Qualité de l’assistant',
    agentDescription: 'Les outils que l’assistant a utilisés et s’ils ont fonctionné.',
    usage: 'Utilisation',
    usageDescription: 'Les fonctions utilisées et leur rapidité.',
    report: {
      send: 'Envoyer le rapport',
      title: 'Signaler un problème',
      description:
        'Le rapport contient les étapes de la demande qui a échoué, sans noms de fichiers ni de personnes.',
      note: 'Que s’est-il passé ?',
      withMessages: 'Inclure le texte de la conversation',
      sent: 'Merci. Le rapport est envoyé.',
      failed: 'Le rapport n’a pas pu être envoyé',
    },
  },
}
