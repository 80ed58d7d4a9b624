/** The sheets of pieces that have no code of their own: markup alone makes them. */
import './buttons.css';
import './panes.css';
import './fields.css';
import './lists.css';
