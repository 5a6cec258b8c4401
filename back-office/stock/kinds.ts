// Each of these describes its kinds of document and registers their paths.
import './counts.ts';
import './folios.ts';
import './indents.ts';
import './market-lists.ts';
import './purchase-orders.ts';
import './transfers.ts';
import './vouchers.ts';
