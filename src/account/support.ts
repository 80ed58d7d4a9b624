/** Adds the functions for messages to the support team to `QZ.server`, and their sheets to `QZ.forms`. */
import { QZ } from '../foundation/qz';
import { copyText } from '../foundation/ui/clipboard';
import { DONATE, donateSheet } from './outbox/donate';
import { diagnostics, idea, support } from './outbox/messages';
import { drop, flush, outbox, queue } from './outbox/outbox';
import { supportForm } from './outbox/support-form';
import { server } from './server';

export const supportMessages = { queue, outbox, drop, flush, support, idea, diagnostics };
export const supportForms = { supportForm, donateSheet, copyText, DONATE };

Object.assign(server, supportMessages);
QZ.forms = Object.assign(QZ.forms ?? {}, supportForms);
