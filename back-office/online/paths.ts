import './guest-phone.ts';
import './hub.ts';
import './portal-stock.ts';
import './queue.ts';
