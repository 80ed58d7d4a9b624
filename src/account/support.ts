/** Messages to the project: their outbox joins the server's client, their sheets join the forms. */
import { QZ } from '../foundation/qz';
import { copyText } from '../foundation/ui/clipboard';
import { DONATE, donateSheet } from './outbox/donate';
import { diagnostics, idea, support } from './outbox/messages';
import { drop, flush, outbox, queue } from './outbox/outbox';
import { supportForm } from './outbox/support-form';
import { server } from './server';

export const messages = { queue, outbox, drop, flush, support, idea, diagnostics };
export const supportForms = { supportForm, donateSheet, copyText, DONATE };

Object.assign(server, messages);
QZ.forms = Object.assign(QZ.forms ?? {}, supportForms);
