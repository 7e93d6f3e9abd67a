import './backgroundTasks';
